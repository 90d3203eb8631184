import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { CallFlags } from "./flagRules.ts";

export interface MediaControl {
  /** Where a pending change is heading counts already, so a second press undoes the first. */
  isOn: boolean;
  isPending: boolean;
  isAvailable: boolean;
  label: string;
  toggle(): unknown;
}

export interface ExitControl {
  label: string;
  run(): unknown;
}

export interface CallControls {
  microphone: MediaControl;
  camera: MediaControl;
  screen: MediaControl;
  /** Leaves the call, or closes the panel of a call that goes on without us. */
  exit: ExitControl;
  minimizeOrCloseCall: ExitControl;
  /** Answers, or joins on this device, with the camera that the kind of call asks for. */
  join(): unknown;
}

export function callControls(props: CallPanelProps, room: CallRoomHandle, flags: CallFlags): CallControls {
  const { call, onMinimize, onClose, onLeave, onAnswer } = props;
  const canMinimize = onMinimize && flags.joinedHere && !flags.ended;
  return {
    microphone: microphoneControl(room),
    camera: cameraControl(room, flags),
    screen: screenControl(room, flags),
    exit: flags.inCall ? { label: "Выйти", run: () => onLeave() } : { label: "Закрыть", run: () => onClose() },
    minimizeOrCloseCall: canMinimize
      ? { label: "Свернуть звонок", run: () => onMinimize() }
      : { label: "Закрыть звонок", run: () => onClose() },
    join: () => onAnswer(call.kind === "video"),
  };
}

function microphoneControl(room: CallRoomHandle): MediaControl {
  const isOn = !(room.pendingMicrophoneMuted ?? room.selfMicrophoneMuted);
  const isPending = room.pendingMicrophoneMuted !== null;
  const label = `${switchVerb(isOn, isPending)} микрофон`;
  return {
    isOn,
    isPending,
    isAvailable: reachesOthers(room),
    label,
    toggle: () => room.setMicrophoneMuted(isOn),
  };
}

function cameraControl(room: CallRoomHandle, { videoRoom }: CallFlags): MediaControl {
  const isOn = room.pendingVideoEnabled ?? room.selfVideoEnabled;
  const isPending = room.pendingVideoEnabled !== null;
  const label = `${switchVerb(isOn, isPending)} видео`;
  const isAvailable = reachesOthers(room) && videoRoom;
  return { isOn, isPending, isAvailable, label, toggle: () => room.setVideoEnabled(!isOn) };
}

/** Now, or by itself in a moment. A room that has failed has to be connected anew first. */
function reachesOthers({ joined, roomState }: CallRoomHandle): boolean {
  return joined && roomState !== "failed";
}

function switchVerb(isOn: boolean, isPending: boolean): string {
  if (isPending) return isOn ? "Включаем" : "Выключаем";
  return isOn ? "Выключить" : "Включить";
}

function screenControl(room: CallRoomHandle, flags: CallFlags): MediaControl {
  const isOn = room.isScreenSharing || room.screenShareRecovering;
  return {
    isOn,
    isPending: room.screenShareRecovering,
    // A start on a room that still connects would come to nothing.
    isAvailable: isOn || (room.roomState === "connected" && room.canScreenShare && !flags.remoteShare),
    label: screenLabel(room, flags),
    toggle: () => (isOn ? room.stopScreenShare() : room.startScreenShare()),
  };
}

function screenLabel(room: CallRoomHandle, { remoteShare }: CallFlags): string {
  if (room.screenShareRecovering) return "Остановить восстановление";
  if (room.isScreenSharing) return "Остановить показ";
  if (room.screenShareNeedsUserAction) return "Возобновить показ";
  if (remoteShare) return "Экран уже показывают";
  return room.canScreenShare ? "Показ экрана" : "Показ экрана недоступен";
}
