import { formatCallHistoryTime } from "../../../core/dates/shortDateRules.ts";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import type { CallHistoryEntry } from "../../../records/call.ts";
import { useSlice } from "../../../runtime/context.ts";
import { sessionState } from "../../../session/sessionState.ts";
import type { RecentCall } from "../../engine/help/callHelpReports.ts";
import { calls } from "../../state/callState.ts";
import { useShownSessionId } from "../../state/shownSession.ts";
import { CallSupportPanel } from "./CallSupportPanel.tsx";

const OFFERED_CALLS = 8;

export function CallSupportDialog({ onClose }: { onClose(): void }) {
  const accessToken = useSlice(sessionState, (state) => state.session?.accessToken ?? "");
  const history = useSlice(calls, (state) => state.callHistory);
  const callActive = useShownSessionId() !== "";
  return (
    <Dialog title="Помощь со звонками" closeLabel="Закрыть помощь со звонками" onClose={onClose}>
      <CallSupportPanel
        accessToken={accessToken}
        recentCalls={history.slice(0, OFFERED_CALLS).map(recentCall)}
        callActive={callActive}
      />
    </Dialog>
  );
}

function recentCall({ call_id, title, started_at, participant_count }: CallHistoryEntry): RecentCall {
  return {
    id: call_id,
    kind: "direct",
    participants: participant_count,
    title: [title || "Звонок", formatCallHistoryTime(started_at)].filter(Boolean).join(" · "),
  };
}
