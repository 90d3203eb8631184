import { type RefObject, useEffect, useState } from "react";
import type { ScreenShareLifecycleState } from "../../../../../shared/desktop/callPresence.ts";
import { isDesktop } from "../../../../core/desktop/bridge.ts";
import { speak } from "../../../../look/status/speak.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import { useDesktopCallActions } from "../../desktop/useDesktopCallActions.ts";
import { usePictureInPicture } from "../../pictureInPicture/usePictureInPicture.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import { type CameraDemand, useCameraDemand } from "../stage/useCameraDemand.ts";
import { useStage } from "../stage/useStage.ts";
import { participantLabel } from "../tiles/tileFacts.ts";
import { attendanceLabel, attendancePhrase, IN_CALL } from "../../../state/conferences/attendanceRules.ts";
import { callControls } from "./callControls.ts";
import type { CallPanelModel } from "./CallPanelModel.ts";
import { type CallFlags, callFlags } from "./flagRules.ts";
import { panelSubtitle, panelTitle } from "./panelTexts.ts";
import { useRoomReport } from "./useRoomReport.ts";
import { useCallUiReport } from "./useCallUiReport.ts";
import { sheetControls } from "./sheetControls.ts";
import { useDrawing } from "./useDrawing.ts";
import { useFullscreen } from "./useFullscreen.ts";
import { useRemoteControl } from "./useRemoteControl.ts";

export interface ModelSources {
  props: CallPanelProps;
  room: CallRoomHandle;
  panel: RefObject<HTMLElement | null>;
  /** Zero until the panel has been measured. */
  width: number;
  onCameraDemand: (demand: CameraDemand) => void;
}

/** A direct call has fewer controls, and its whole bar fits beside the chat list of an ordinary window. */
const WIDE_CONTROLS_FROM_PX = { call: 700, conference: 1000 };

const STOPPED_NOTICE_MS = 10_000;

export function useCallPanelModel({ props, room, panel, width, onCameraDemand }: ModelSources): CallPanelModel {
  const { call } = props;
  const flags = callFlags(props, room);
  const drawing = useDrawing(props, room, flags);
  const fullscreen = useFullscreen(props, panel, flags, flags.hasSharedScreen || drawing.sheetShown);
  const presentation = fullscreen.target && props.presentation === "mini" ? "full" : props.presentation;
  const stage = useStage({ props, room, flags, drawing, fullscreen, presentation, panel, width });
  const pictureInPicture = usePictureInPicture(props, room, flags, stage.featured);
  const stoppedNoticeVisible = useStoppedNotice(room);
  const [playbackChoice, choosePlayback] = useState(true);
  useRoomReport(props, room);
  const presentCount = stage.tiles.filter(({ isBeingCalled }) => !isBeingCalled).length;
  const attendance = props.conference?.attendance ?? {
    count: Math.max(presentCount, Number(room.joined)),
    freshness: "current",
  };

  const model: CallPanelModel = {
    props,
    room,
    flags,
    controls: callControls(props, room, flags),
    stage,
    drawing,
    sheetControls: sheetControls(drawing, fullscreen),
    remoteControl: useRemoteControl(props, room, drawing, presentation),
    fullscreen,
    pictureInPicture,
    presentation,
    compact:
      props.isPhoneLayout || (width > 0 && width < WIDE_CONTROLS_FROM_PX[flags.conference ? "conference" : "call"]),
    headcount: attendanceLabel(attendance),
    title: panelTitle(call),
    subtitle: room.isInOtherTab
      ? "Звонок в другой вкладке"
      : panelSubtitle(call, flags.incoming, attendancePhrase(attendance, IN_CALL), room.roomState),
    stoppedNoticeVisible,
    // A laptop that only shows its screen stands in a room that has loudspeakers of its own.
    playbackMuted: call.presentation_only === true && playbackChoice,
    togglePlayback: () => choosePlayback(!playbackChoice),
  };

  const floating = pictureInPicture.isOpen && stage.featured ? [stage.featured.identity] : [];
  const isWatched = presentation !== "hidden" || pictureInPicture.isOpen;
  useCameraDemand([...new Set([...stage.onScreen, ...floating])], stage.identities, isWatched, onCameraDemand);
  useDesktopCallActions({
    callId: call.id,
    room,
    supportsVideoRoom: flags.videoRoom,
    toggleScreenShareFullscreen: fullscreen.toggleScreenShareFullscreen,
  });
  useCallUiReport(model);
  useSpokenShare(room, flags);
  useLeaveConfirmation(flags.live);
  return model;
}

/** Once for each share, however the call is shown meanwhile. */
function useSpokenShare({ screenShareParticipant: sharer }: CallRoomHandle, { remoteShare }: CallFlags): void {
  const news = remoteShare && sharer ? `${participantLabel(sharer)} показывает экран` : "";
  useEffect(() => {
    if (news) speak(news);
  }, [news]);
}

/** A browser asks before a tab with a running call is closed or reloaded. */
function useLeaveConfirmation(isLive: boolean): void {
  useEffect(() => {
    if (!isLive || isDesktop()) return;
    const ask = (event: BeforeUnloadEvent) => {
      event.preventDefault();
      event.returnValue = " ";
    };
    addEventListener("beforeunload", ask);
    return () => removeEventListener("beforeunload", ask);
  }, [isLive]);
}

/** Whether to say that the own share has stopped: for a while after each way in which it did. */
function useStoppedNotice(room: CallRoomHandle): boolean {
  const { screenShareLifecycleState, screenShareNeedsUserAction, isScreenSharing } = room;
  const [dismissed, dismiss] = useState<ScreenShareLifecycleState | null>(null);
  useEffect(() => {
    if (!screenShareNeedsUserAction) return;
    const timer = setTimeout(() => dismiss(screenShareLifecycleState), STOPPED_NOTICE_MS);
    return () => {
      clearTimeout(timer);
      dismiss(null);
    };
  }, [screenShareLifecycleState, screenShareNeedsUserAction]);
  // A screen that is still captured looks shared, though nobody sees it, and the notice is the only way to resume it.
  return screenShareNeedsUserAction && (isScreenSharing || dismissed !== screenShareLifecycleState);
}
