import { AudioPresets, type RoomOptions, VideoPresets } from "livekit-client";
import { DEFAULT_DEVICE_ID } from "../devices/deviceListRules.ts";

export function buildCallRoomOptions(conference: boolean): RoomOptions {
  return {
    ...(conference && { singlePeerConnection: false }),
    // The library would also leave when the page only asks "leave this page?", and the user may say no.
    disconnectOnPageLeave: false,
    adaptiveStream: true,
    dynacast: true,
    audioCaptureDefaults: microphoneCaptureConstraints(DEFAULT_DEVICE_ID),
    videoCaptureDefaults: {
      resolution: VideoPresets.h1080.resolution,
      frameRate: VideoPresets.h1080.encoding.maxFramerate,
    },
    publishDefaults: {
      videoCodec: "h264",
      backupCodec: { codec: "vp8" },
      simulcast: true,
      videoEncoding: VideoPresets.h1080.encoding,
      audioPreset: AudioPresets.speech,
    },
  };
}

export function microphoneCaptureConstraints(deviceId: string) {
  const id = deviceId.trim() || DEFAULT_DEVICE_ID;
  return {
    deviceId: id === DEFAULT_DEVICE_ID ? { ideal: id } : { exact: id },
    autoGainControl: true,
    echoCancellation: true,
    noiseSuppression: true,
    voiceIsolation: true,
  };
}
