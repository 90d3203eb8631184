import { lineFailure } from "../../../frame/layout/FailureBoundary.tsx";
import { lazyExtra, lazyView } from "../../../frame/layout/lazyView.tsx";
import { useCallPanel } from "./model/CallPanelModel.ts";

const views = () => import("../../remoteControl/remoteControlViews.ts");
const RemoteControlEnds = lazyExtra(async () => (await views()).RemoteControlEnds);
const RemoteControlBar = lazyView(async () => (await views()).RemoteControlBar, null, lineFailure);
const RemoteControlButton = lazyExtra(async () => (await views()).RemoteControlButton);
const RemoteControlInputLayer = lazyView(async () => (await views()).RemoteControlInputLayer, null, lineFailure);

/** Goes on however the call is shown: somebody may be at this computer. */
export function RemoteControlHolder() {
  const { remoteControl, room: media } = useCallPanel();
  const { screen, contextId, setControl } = remoteControl;
  if (!screen) return null;
  const { room, presenter, source } = screen;
  const continuity = media.screenShareContinuity;
  const shared = { room, contextId, hostIdentity: presenter, trackSid: source, continuity };
  return <RemoteControlEnds {...shared} onControl={setControl} />;
}

export function RemoteControlNotice() {
  const { control, request, toolbarHostRef } = useCallPanel().remoteControl;
  return control && <RemoteControlBar control={control} onRequest={request} toolbarHostRef={toolbarHostRef} />;
}

/** While somebody controls a computer, the button stands in the notice. */
export function RemoteControlRequest({ onRequested }: { onRequested?: () => void }) {
  const { drawing, remoteControl } = useCallPanel();
  const { control, isBusy, request } = remoteControl;
  if (!control?.available || isBusy || drawing.sheetShown) return null;
  const ask = () => {
    request();
    onRequested?.();
  };
  return <RemoteControlButton control={control} onRequest={ask} />;
}

export function RemoteControlSurface({ frame }: { frame: { width: number; height: number } }) {
  const { control, toolbarHost } = useCallPanel().remoteControl;
  if (!control) return null;
  const { link, platform } = control;
  return <RemoteControlInputLayer frame={frame} send={link.send} platform={platform} toolbarHost={toolbarHost} />;
}
