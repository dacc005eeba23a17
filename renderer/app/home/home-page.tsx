import { PageContent, PageScrollArea } from "../../page-kit/page-wrappers";
import { FreshWorkSection } from "./fresh-work";
import { HeroCard } from "./hero-card";
import { useHome } from "./use-home";
import { LastSevenDaysPanel } from "./week-panel";

/** The newest work and the week, as they were when the page opened. */
export function HomePage() {
  const home = useHome();
  return (
    <PageScrollArea>
      <PageContent aria-busy={!home} className="gap-9 pt-1">
        <h1 className="sr-only">Home</h1>
        <div className="grid grid-cols-[minmax(0,1fr)] gap-4 min-[56rem]:grid-cols-[minmax(0,1fr)_18rem] xl:grid-cols-[minmax(0,1fr)_22rem]">
          <HeroCard home={home} />
          <LastSevenDaysPanel week={home?.week} />
        </div>
        <FreshWorkSection home={home} />
      </PageContent>
    </PageScrollArea>
  );
}
