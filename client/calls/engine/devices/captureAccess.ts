import type { MediaAccessReport } from "../../../../shared/desktop/bridge.ts";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import { desktopEnsureMediaAccess } from "../../../core/desktop/mediaCapture.ts";
import { type CaptureRequest, describeCaptureError } from "./captureErrorTexts.ts";

/** Fails when a capture cannot succeed. Gives the host's answer, and none in a browser. */
export async function ensureCaptureAccess(request: CaptureRequest): Promise<MediaAccessReport | null> {
  const asked = { camera: request.cameraEnabled, microphone: request.microphoneEnabled };
  if (!asked.camera && !asked.microphone) return null;
  const access = isDesktop() ? await desktopEnsureMediaAccess(asked) : null;
  const refused = (["camera", "microphone"] as const)
    .filter((kind) => asked[kind] && (access?.[kind] === "denied" || access?.[kind] === "restricted"))
    .map((kind) => `${kind}=${access?.[kind]}`);
  if (refused.length > 0) throw new Error(describeCaptureError(null, request, access, refused.join(", ")));
  if (!navigator.mediaDevices?.getUserMedia)
    throw new Error("This runtime does not support camera or microphone capture.");
  return access;
}
