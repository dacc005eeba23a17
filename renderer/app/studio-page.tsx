/*
 * Draws empty tinted blocks, three 16:9 cards in a row above a panel that takes the remaining
 * height, with no state or data.
 */
import { PageContent, PageScrollArea } from "../page-kit/page-wrappers";

/** A placeholder: nothing links here yet. */
export function StudioPage() {
  return (
    <PageScrollArea>
      <PageContent className="flex-1 gap-4">
        <div className="grid grid-cols-3 gap-4 *:aspect-video *:rounded-card *:bg-wash">
          <div />
          <div />
          <div />
        </div>
        <div className="min-h-48 flex-1 rounded-card bg-wash" />
      </PageContent>
    </PageScrollArea>
  );
}
