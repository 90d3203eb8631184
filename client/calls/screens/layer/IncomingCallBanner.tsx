import { PhoneFillGlyph } from "../../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import { calls } from "../../state/callState.ts";
import { callTitleWithKind } from "../../state/callTexts.ts";
import { useIsListBehindCall } from "../../state/shownSession.ts";
import { findIncomingCall } from "../../state/ringingRules.ts";
import { InvitationBanner } from "./InvitationBanner.tsx";

/** Somebody calls while the panel stands before the list, which would show the call. */
export function IncomingCallBanner() {
  const app = useApp();
  const userId = currentUserId(app);
  const call = useSlice(calls, ({ callsById, activeCallId }) => {
    const incoming = findIncomingCall(callsById, userId);
    return incoming?.id === activeCallId ? undefined : incoming;
  });
  const isListHidden = useIsListBehindCall();
  if (!call || !isListHidden) return null;
  return (
    <InvitationBanner
      icon={PhoneFillGlyph}
      isMeeting={false}
      title="Входящий звонок"
      text={callTitleWithKind(call, userId)}
      accept={{ label: "Ответить", run: () => void app.do.calls.answerCall(call.id, false) }}
      onDecline={() => void app.do.calls.declineCall(call.id)}
    />
  );
}
