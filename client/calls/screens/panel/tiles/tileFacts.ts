import { absoluteApiUrl } from "../../../../core/media/mediaUrl.ts";
import { type Call, type CallParticipant, isEndedCallStatus } from "../../../../records/call.ts";
import { endpointStatusText, type StageParticipant } from "../../../engine/participants/callEndpoints.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import type { TileFacts } from "./tileRules.ts";

export function participantLabel({ endpoint_label, display_name, phone_hint, user_id }: StageParticipant): string {
  return endpoint_label || display_name || phone_hint || user_id || "Переговорная";
}

export function tileFacts(
  entry: StageParticipant,
  person: CallParticipant | undefined,
  call: Call,
  room: CallRoomHandle,
  ownIdentity: string,
): TileFacts {
  const identity = entry.livekit_identity;
  const isSelf = identity === ownIdentity;
  const media = isSelf ? undefined : room.participantMedia[identity];
  const label = participantLabel(entry);
  const hasVideo = isSelf ? room.localHasVideo : Boolean(media?.videoTrack);
  const saysVideo = entry.publishing_video || (entry.video_enabled && (isSelf || !entry.camera_muted));
  return {
    identity,
    label,
    personName: entry.display_name || label,
    avatarUrl: absoluteApiUrl(entry.avatar_url || person?.avatar_url) ?? "",
    statusLine: isSelf ? ownStatusLine(call, room) : media?.note || endpointStatusText(entry),
    isSelf,
    isRoom: entry.kind === "room",
    isBeingCalled: entry.state === "ringing",
    microphoneMuted: isSelf
      ? room.joined && room.selfMicrophoneMuted
      : (media?.audioMuted ?? entry.microphone_muted === true),
    // Without a connection nobody is heard, even if they were speaking last.
    speaking: room.roomState === "connected" && room.activeSpeakerIdentities.includes(identity),
    sharing: isSelf ? room.isScreenSharing : media?.hasScreenShare === true,
    hasVideo,
    cameraOn: Boolean(hasVideo || media?.hasVideo || media?.cameraPublished || saysVideo),
    videoTrack: media?.videoTrack ?? null,
  };
}

/** Why nothing moves on the shared screen: on a weak line it gives way to the voice. */
export function stoppedShareNote({ participantMedia, screenShareParticipant }: CallRoomHandle): string | undefined {
  const media = participantMedia[screenShareParticipant?.livekit_identity ?? ""];
  return media && !media.hasScreenShare ? "Показ экрана приостановлен" : undefined;
}

function ownStatusLine(call: Call, { joined, localHasVideo }: CallRoomHandle): string {
  if (isEndedCallStatus(call)) return "Звонок завершён";
  if (!joined) return "Микрофон и камера выключены";
  if (localHasVideo) return "Ваше видео";
  return call.status === "ringing" ? "Вы звоните" : "Вы в звонке без видео";
}
