// All that a shared screen with remote control needs, as one load.
export { RemoteControlBar } from "./RemoteControlBar.tsx";
export { RemoteControlButton } from "./RemoteControlButton.tsx";
export { RemoteControlEnds } from "./RemoteControlEnds.tsx";
export { RemoteControlInputLayer } from "./RemoteControlInputLayer.tsx";
