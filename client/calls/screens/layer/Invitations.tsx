import { type ReactNode, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { PhoneFillGlyph } from "../../../look/icons/glyphs.ts";
import { useFrontDialog } from "../../../look/overlays/useFrontDialog.ts";
import { useFullScreenElement } from "../../../look/overlays/useFullScreenElement.ts";
import type { Call } from "../../../records/call.ts";
import { useApp, useSlice, useSliceShallow } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import { calls, callSigns } from "../../state/callState.ts";
import { callTitleWithKind } from "../../state/callTexts.ts";
import { callView } from "../../state/callView.ts";
import { findRingingCalls } from "../../state/ringingRules.ts";
import { ConferenceInvitationBanner } from "./ConferenceInvitationBanner.tsx";
import { InvitationBanner } from "./InvitationBanner.tsx";

/** Whoever wants to talk to the user, wherever that is: each can be answered or declined from there. */
export function Invitations() {
  const ringing = useCallsToAnswer();
  const conference = useSlice(callSigns, (signs) => signs.ringingConference);
  if (ringing.length === 0 && !conference) return null;
  return (
    <OverEverything>
      {ringing.map((call) => (
        <IncomingCallBanner key={call.id} call={call} />
      ))}
      {conference && <ConferenceInvitationBanner conference={conference} />}
    </OverEverything>
  );
}

/** A dialog or a full screen also hides the panel and the sidebar, where calls ring otherwise. */
function useCallsToAnswer(): readonly Call[] {
  const userId = currentUserId(useApp());
  const ringing = useSliceShallow(calls, ({ callsById }) => findRingingCalls(callsById, userId));
  const waiting = useSlice(callSigns, (signs) => signs.waitingCalls);
  const isShareFullScreen = useSlice(callView, (view) => view.callControls.screenShareFullscreen);
  const isFullScreen = useFullScreenElement() !== null || isShareFullScreen;
  const isBehindDialog = useFrontDialog() !== undefined;
  return isBehindDialog || isFullScreen ? ringing : waiting;
}

/** Over the whole shell and its dialogs. */
function OverEverything({ children }: { children: ReactNode }) {
  const fullScreen = useFullScreenElement();
  const host = useFrontDialog() ?? fullScreen ?? document.body;
  const ref = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    // A dialog that closes with this very drawing has taken it along, and the next one stands elsewhere.
    if (!ref.current?.isConnected) return;
    // The Tab key leads here from wherever the user is, and back.
    const { activeElement } = document;
    const source = activeElement instanceof HTMLElement ? activeElement : undefined;
    ref.current.togglePopover({ force: true, source });
    // What was said before stands under it, which only a later popover can.
    for (const said of document.querySelectorAll<HTMLElement>(".appBanners:popover-open")) {
      said.togglePopover(false);
      said.togglePopover(true);
    }
  }, [host]);
  return createPortal(
    <section ref={ref} popover="manual" className="messagesAbove invitations">
      {children}
    </section>,
    host,
  );
}

function IncomingCallBanner({ call }: { call: Call }) {
  const app = useApp();
  return (
    <InvitationBanner
      icon={PhoneFillGlyph}
      isMeeting={false}
      title="Входящий звонок"
      text={callTitleWithKind(call, currentUserId(app))}
      accept={{ label: "Ответить", run: () => app.do.calls.answerCall(call.id, false) }}
      onDecline={() => app.do.calls.declineCall(call.id)}
    />
  );
}
