import { createContext, use } from "react";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { CallSurfacePresentation } from "../../../state/callView.ts";
import type { PictureInPicture } from "../../pictureInPicture/usePictureInPicture.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { Stage } from "../stage/useStage.ts";
import type { CallControls } from "./callControls.ts";
import type { CallFlags } from "./flagRules.ts";
import type { SheetControls } from "./sheetControls.ts";
import type { DrawingControls } from "./useDrawing.ts";
import type { Fullscreen } from "./useFullscreen.ts";
import type { RemoteControlUse } from "./useRemoteControl.ts";

/** All that the parts of the panel draw from. */
export interface CallPanelModel {
  props: CallPanelProps;
  room: CallRoomHandle;
  flags: CallFlags;
  controls: CallControls;
  stage: Stage;
  drawing: DrawingControls;
  sheetControls: SheetControls;
  remoteControl: RemoteControlUse;
  fullscreen: Fullscreen;
  pictureInPicture: PictureInPicture;
  /** What was asked for, except that a small card put on the whole screen is the full view. */
  presentation: CallSurfacePresentation;
  /** There is no room for every button. */
  compact: boolean;
  /** In a conference the people who are connected, and how sure that is; in a call the devices on the stage. */
  headcount: string;
  title: string;
  subtitle: string;
  stoppedNoticeVisible: boolean;
  playbackMuted: boolean;
  togglePlayback(): void;
}

export const CallPanelContext = createContext<CallPanelModel | null>(null);

export function useCallPanel(): CallPanelModel {
  const model = use(CallPanelContext);
  if (!model) throw new Error("This part of a call stands outside the call panel.");
  return model;
}
