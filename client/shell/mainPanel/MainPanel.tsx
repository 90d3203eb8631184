import { useIsThreadBesideCall } from "../../calls/state/shownSession.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { FailureBoundary, PageFailure } from "../../frame/layout/FailureBoundary.tsx";
import { findDetailsPage } from "../../frame/navigation/navigationHandlers.ts";
import { navigation, type DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { classNames } from "../../look/classNames.ts";
import { Button } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { MainThread } from "../../thread/MainThread.tsx";

/** Shows exactly one page: a details page while one is open, else the open conversation. */
export function MainPanel({ isCovered }: { isCovered: boolean }) {
  const panel = useSlice(navigation, (state) => state.detailsPanel);
  const isThreadElsewhere = useIsThreadBesideCall();
  return (
    <main className={classNames("mainPanel", panel !== null && "mainPanelWithEditor")} inert={isCovered}>
      {panel ? <OpenDetailsPage panel={panel} /> : !isThreadElsewhere && <ThreadPane />}
    </main>
  );
}

function ThreadPane() {
  return (
    <FailureBoundary resetKey={useSlice(openConversation, (open) => open.activeConversationId)}>
      <MainThread />
    </FailureBoundary>
  );
}

function OpenDetailsPage({ panel }: { panel: DetailsPanel }) {
  const app = useApp();
  const page = findDetailsPage(app, panel.type);
  const failure = (retry: () => void) => (
    <PageFailure onRetry={retry}>
      <Button variant="quiet" onClick={app.do.navigation.closeDetailsPanel}>
        Назад к чату
      </Button>
    </PageFailure>
  );
  return (
    <div key={`${panel.type}:${page?.keyOf?.(panel) ?? JSON.stringify(panel)}`} className="detailsPage">
      <FailureBoundary failure={failure}>{page && <page.Page panel={panel} />}</FailureBoundary>
    </div>
  );
}
