// What the open "Recent generations" panel costs with a long history.
import { register } from "node:module";
import { recentJobsApi } from "../../renderer/app/titlebar-panels/recent-jobs";
import { recentJob } from "../../renderer/app/titlebar-panels/testing/recent-job";
import { compare, printCount, printRatio } from "./support/measure";

// The player's artwork is imported as a page imports it, which Node can't do by itself.
const pictureLoader = `export const load = (url, context, next) => url.includes(".png")
  ? { format: "module", source: "export default ''", shortCircuit: true }
  : next(url, context)`;
register(`data:text/javascript,${encodeURIComponent(pictureLoader)}`);
const { RecentJobsStore } = await import("../../renderer/app/titlebar-panels/recent-jobs-store");

const answer = JSON.stringify({ jobs: Array.from({ length: 10_000 }, () => recentJob()) });
const store = new RecentJobsStore({
  api: {
    ...recentJobsApi,
    list: async () => JSON.parse(answer).jobs,
    restartService: async () => {},
  },
});
// The one public way to a load that doesn't wait for the poll's timer.
const load = () => store.restartService();
await load();
let redraws = 0;
store.state.subscribe(() => redraws++);

const times = await compare({ bare: () => JSON.parse(answer), page: load }, 21);
printRatio("An answer of 10,000 jobs, over JSON.parse", times.page, times.bare, 1.5);
console.info(`Rows kept: ${store.state.current.jobs?.length}`);
printCount("Redraws for unchanged answers", redraws, 0);
