import { type TrackPublishOptions, type VideoPreset, VideoPresets } from "livekit-client";
import { ensureCaptureAccess } from "../devices/captureAccess.ts";
import { describeCaptureError } from "../devices/captureErrorTexts.ts";
import { errorMessageOf, errorNameOf } from "../room/roomErrors.ts";

export interface CameraCapture {
  capture: MediaStreamTrack;
  publishOptions: TrackPublishOptions;
}

const CAMERA_ONLY = { cameraEnabled: true, microphoneEnabled: false };
const PRESETS = [VideoPresets.h1080, VideoPresets.h720, VideoPresets.h540];

/** At the best preset that the camera can deliver. Fails with the text to show. */
export async function captureCamera(signal: AbortSignal): Promise<CameraCapture> {
  const access = await ensureCaptureAccess(CAMERA_ONLY);
  let failure: unknown;
  for (const preset of PRESETS) {
    signal.throwIfAborted();
    try {
      return await captureAt(preset);
    } catch (error) {
      failure = error;
      if (!isOverConstrained(error)) break;
    }
  }
  throw new Error(describeCaptureError(failure, CAMERA_ONLY, access), { cause: failure });
}

async function captureAt({ width, height, encoding }: VideoPreset): Promise<CameraCapture> {
  const stream = await navigator.mediaDevices.getUserMedia({
    video: { width, height, frameRate: encoding.maxFramerate },
  });
  const [capture] = stream.getVideoTracks();
  if (!capture) throw new DOMException("The capture has no video", "NotFoundError");
  return {
    capture,
    publishOptions: { videoCodec: "h264", backupCodec: { codec: "vp8" }, simulcast: true, videoEncoding: encoding },
  };
}

function isOverConstrained(error: unknown): boolean {
  const text = `${errorNameOf(error)} ${errorMessageOf(error)}`;
  return /OverconstrainedError|ConstraintNotSatisfiedError|unsupported constraint/i.test(text);
}
