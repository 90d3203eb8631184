import { conferences } from "../../calls/state/conferenceState.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ConferenceEntryPage } from "./ConferenceEntryPage.tsx";
import { ConferenceJoinRejected } from "./ConferenceJoinRejected.tsx";

/** Until this device is in the conference, this is all that there is of it. */
export function ConferencePage({ panel }: { panel: DetailsPanel<"conference"> }) {
  const app = useApp();
  const conference = useSlice(conferences, ({ list }) => list.find(({ id }) => id === panel.conferenceId));
  if (!conference) {
    return (
      <EmptyState className="detailsPageWaiting" title="Загружаем конференцию">
        <Spinner />
        <Button variant="quiet" onClick={app.do.navigation.closeDetailsPanel}>
          Назад
        </Button>
      </EmptyState>
    );
  }
  const isRejected = conference.current_user_join_state === "rejected" && !conference.join_token;
  return isRejected ? (
    <ConferenceJoinRejected title={conference.title || "Конференция"} />
  ) : (
    <ConferenceEntryPage conference={conference} settingsOpen={panel.settingsOpen === true} />
  );
}
