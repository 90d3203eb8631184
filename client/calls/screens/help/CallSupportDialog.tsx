import { formatCallHistoryTime } from "../../../core/dates/shortDateRules.ts";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import type { CallHistoryEntry } from "../../../records/call.ts";
import type { ConferenceSessionSummary } from "../../../records/conferenceSession.ts";
import { useSlice } from "../../../runtime/context.ts";
import { sessionState } from "../../../session/sessionState.ts";
import type { RecentCall } from "../../engine/help/callHelpReports.ts";
import { calls } from "../../state/callState.ts";
import { conferences } from "../../state/conferenceState.ts";
import { useShownSessionId } from "../../state/shownSession.ts";
import { CallSupportPanel } from "./CallSupportPanel.tsx";

const OFFERED_CALLS = 8;

export function CallSupportDialog({ onClose }: { onClose(): void }) {
  const accessToken = useSlice(sessionState, (state) => state.session?.accessToken ?? "");
  const history = useSlice(calls, (state) => state.callHistory);
  const sessions = useSlice(conferences, (state) => state.conferenceHistory);
  const callActive = useShownSessionId() !== "";
  return (
    <Dialog title="Помощь со звонками" closeLabel="Закрыть помощь со звонками" onClose={onClose}>
      <CallSupportPanel
        accessToken={accessToken}
        recentCalls={recentCallItems(history, sessions)}
        callActive={callActive}
      />
    </Dialog>
  );
}

/** Calls and conferences, the last one first. */
function recentCallItems(
  history: readonly CallHistoryEntry[],
  sessions: readonly ConferenceSessionSummary[],
): RecentCall[] {
  const held = [
    ...history.map((call) => ({ ...call, kind: "direct" as const, id: call.call_id, title: call.title || "Звонок" })),
    ...sessions.map((session) => ({
      ...session,
      kind: "conference" as const,
      id: session.conference_id,
      title: session.title || "Конференция",
    })),
  ];
  return held
    .sort((a, b) => (b.started_at ?? "").localeCompare(a.started_at ?? ""))
    .slice(0, OFFERED_CALLS)
    .map(({ id, kind, title, started_at, participant_count: participants }) => ({
      id,
      kind,
      participants,
      title: [title, formatCallHistoryTime(started_at)].filter(Boolean).join(" · "),
    }));
}
