import { FailureBoundary, PageFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyCode } from "../../frame/layout/lazyView.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { calls } from "../state/callState.ts";
import "./CallLayer.css";

const FULL = "activeRoomSurface activeRoomSurfaceFull";

const { View: CallPanelHost } = lazyCode(
  async () => (await import("./layer/CallPanelHost.tsx")).CallPanelHost,
  <div className={FULL} aria-busy />,
);

/** Mounted once, beside the pages, so that a call outlives every change of them. */
export function CallLayer() {
  const app = useApp();
  const callId = useSlice(calls, (state) => state.activeCallId);
  if (!callId) return null;
  const failure = (retry: () => void) => (
    <div className={FULL}>
      <PageFailure onRetry={retry}>
        <Button variant="quiet" onClick={() => void app.do.calls.leaveCall(callId)}>
          Завершить звонок
        </Button>
      </PageFailure>
    </div>
  );
  return (
    <FailureBoundary key={callId} failure={failure}>
      <CallPanelHost callId={callId} />
    </FailureBoundary>
  );
}
