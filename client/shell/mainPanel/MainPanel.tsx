import { Suspense } from "react";
import { classNames } from "../../look/classNames.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { MainThread } from "../../thread/MainThread.tsx";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { findDetailsPage } from "../../frame/navigation/navigationHandlers.ts";
import { navigation, type DetailsPanel, type DetailsPanelType } from "../../frame/navigation/navigationState.ts";

/** Shows exactly one page: a details page while one is open, else the open conversation. */
export function MainPanel() {
  const panel = useSlice(navigation, (state) => state.detailsPanel);
  return (
    <main className={classNames("mainPanel", panel !== null && "mainPanelWithEditor")}>
      {panel ? <DetailsPane key={JSON.stringify(panel)} panel={panel} /> : <MainThread />}
    </main>
  );
}

function DetailsPane({ panel }: { panel: DetailsPanel }) {
  const app = useApp();
  const page = findDetailsPage(app, (panel as { type: DetailsPanelType }).type);
  return (
    <div className="editPane">
      <FailureBoundary onBack={app.do.navigation.closeDetailsPanel}>
        <Suspense
          fallback={
            <div className="editPaneWaiting">
              <Spinner label="Загрузка" />
            </div>
          }
        >
          {page && <page.Page panel={panel} />}
        </Suspense>
      </FailureBoundary>
    </div>
  );
}
