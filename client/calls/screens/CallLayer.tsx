import { useEffect } from "react";
import { FailureBoundary, PageFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyCode, lazyView } from "../../frame/layout/lazyView.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { calls, callSigns } from "../state/callState.ts";
import { callView } from "../state/callView.ts";
import { useShownSessionId } from "../state/shownSession.ts";
import { useWritingAfterCall } from "./useWritingAfterCall.ts";
import "./CallLayer.css";

const FULL = "activeRoomSurface activeRoomSurfaceFull";

const { View: CallPanelHost } = lazyCode(
  async () => (await import("./layer/CallPanelHost.tsx")).CallPanelHost,
  <div className={FULL} aria-busy />,
);
const Invitations = lazyView(async () => (await import("./layer/Invitations.tsx")).Invitations);
const ConferenceLeaveDialog = lazyView(
  async () => (await import("./layer/ConferenceLeaveDialog.tsx")).ConferenceLeaveDialog,
);

/** Mounted once, beside the pages, so that a call or conference outlives every change of them. */
export function CallLayer() {
  const sessionId = useShownSessionId();
  const isWanted = useSlice(callSigns, (signs) => (signs.incomingCall ?? signs.ringingConference) !== null);
  const isLeaving = useSlice(callView, (view) => view.conferenceEndChoice !== "");
  return (
    <>
      {sessionId && <ShownSession key={sessionId} sessionId={sessionId} />}
      {isWanted && <Invitations />}
      {isLeaving && <ConferenceLeaveDialog />}
    </>
  );
}

function ShownSession({ sessionId }: { sessionId: string }) {
  const app = useApp();
  useWritingAfterCall();
  // Nobody may stay on the air because the question could not be loaded.
  useEffect(() => void ConferenceLeaveDialog.preload(), []);
  const leave = () => {
    const isCall = app.slice(calls).get().activeCallId === sessionId;
    void (isCall ? app.do.calls.leaveCall(sessionId) : app.do.conferences.leaveConference(sessionId));
  };
  const failure = (retry: () => void) => (
    <div className={FULL}>
      <PageFailure onRetry={retry}>
        <Button variant="quiet" onClick={leave}>
          Завершить звонок
        </Button>
      </PageFailure>
    </div>
  );
  return (
    <FailureBoundary failure={failure}>
      <CallPanelHost sessionId={sessionId} />
    </FailureBoundary>
  );
}
