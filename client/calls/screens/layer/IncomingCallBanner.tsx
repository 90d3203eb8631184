import { PhoneFillGlyph } from "../../../look/icons/glyphs.ts";
import { useFrontDialog } from "../../../look/overlays/useFrontDialog.ts";
import { useFullScreenElement } from "../../../look/overlays/useFullScreenElement.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import { calls, callSigns } from "../../state/callState.ts";
import { callTitleWithKind } from "../../state/callTexts.ts";
import { callView } from "../../state/callView.ts";
import { useIsListBehindCall } from "../../state/shownSession.ts";
import { InvitationBanner } from "./InvitationBanner.tsx";

/** Somebody calls while whatever shows the call, the panel or the list, cannot be reached. */
export function IncomingCallBanner() {
  const app = useApp();
  const call = useSlice(callSigns, (signs) => signs.incomingCall);
  const isInPanel = useSlice(calls, ({ activeCallId }) => call?.id === activeCallId);
  const isShareFullScreen = useSlice(callView, (view) => view.callControls.screenShareFullscreen === true);
  const isFullScreen = useFullScreenElement() !== null || isShareFullScreen;
  const isListHidden = useIsListBehindCall() || isFullScreen;
  const isBehindDialog = useFrontDialog() !== undefined;
  if (!call || !(isBehindDialog || (isListHidden && !isInPanel))) return null;
  return (
    <InvitationBanner
      icon={PhoneFillGlyph}
      isMeeting={false}
      title="Входящий звонок"
      text={callTitleWithKind(call, currentUserId(app))}
      accept={{ label: "Ответить", run: () => void app.do.calls.answerCall(call.id, false) }}
      onDecline={() => void app.do.calls.declineCall(call.id)}
    />
  );
}
