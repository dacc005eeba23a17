/*
 * Scenes of the home page, empty and after a week of use, and of the models page with its delete
 * dialog. The full home page starts from four real generations. Once they are finished, copies
 * with earlier dates are added to the answer that the page gets, so that nothing has to wait for
 * real days to pass.
 */
import { REQUESTS } from "../../../main/generated-audio/testing/requests";
import type { PublicInferenceJob } from "../../../shared/inference";
import type { Application } from "../../rig/application";
import { answerInstead, visit } from "../../rig/pages";
import type { Scene } from "../scene";

export const HOME_SCENES: Scene[] = [
  {
    name: "home-empty",
    show: async (app) => (await visit(app, "/")).getByText("Begin creating").waitFor(),
  },
  { name: "home-full", show: showWeekOfWork },
  { name: "models-page", height: 1200, show: (app) => showModels(app) },
  {
    name: "models-dialog",
    async show(app) {
      const page = await showModels(app);
      await page
        .getByRole("button", { name: /Installed/ })
        .first()
        .click();
      await page.getByRole("button", { name: "Delete" }).click();
    },
  },
];

async function showModels(app: Application) {
  const page = await visit(app, "/models");
  await page.getByText("Ready for local models").waitFor();
  return page;
}

/** Real items, whose jobs are told to the page as if they had taken a week. */
async function showWeekOfWork(app: Application) {
  const { api } = app;
  await api.post("/api/samples", {
    ...REQUESTS.sample,
    prompt: "Dusty jazz keys over a lazy break",
  });
  await api.post("/api/tones", { ...REQUESTS.tone, prompt: "Glass marimba at sunrise" });
  await api.post("/api/sound-fx", { ...REQUESTS["sound-fx"], prompt: "A vault door in the rain" });
  await api.post("/api/samples", {
    ...REQUESTS.sample,
    prompt: "Night bus funk, tape bass and drums",
  });
  const listJobs = async () =>
    (await api.get<{ jobs: PublicInferenceJob[] }>("/api/inference")).jobs;
  // The posts above must be awaited first, because every() is also true of an empty list.
  await app.process.until("the audio", async () =>
    (await listJobs()).every(({ status }) => status === "completed"),
  );

  const jobs = await listJobs();
  // Each entry is one batch, finished that many days ago, holding the first two jobs, then three,
  // then four. With four jobs that makes 25 copies: nine from yesterday, four from two days ago,
  // eight from four and four from five. The index in the id keeps copies of one job apart.
  const earlier = [1, 1, 1, 2, 4, 4, 5].flatMap((daysAgo, index) =>
    jobs.slice(0, 2 + index).map((job) => ({
      ...job,
      variationId: `${job.variationId}-${index}`,
      finishedAt: new Date(Date.now() - daysAgo * 86_400_000).toISOString(),
    })),
  );
  await answerInstead(app.mainWindow, "/api/inference*", { jobs: [...jobs, ...earlier] });
  await (await visit(app, "/")).locator("[data-dashboard-waveform]").waitFor();
}
