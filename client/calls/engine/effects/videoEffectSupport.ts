import { type AppRuntime, defineResource } from "../../../runtime/runtime.ts";

const support = defineResource("videoEffectSupport", "device", () => {
  try {
    return isBackgroundEffectSupported();
  } catch (error) {
    console.warn("[call] the test for video effects failed", error);
    return false;
  }
});

/** Asked once a start. */
export function isVideoEffectSupported(app: AppRuntime): boolean {
  return app.resource(support);
}

/** What the processor needs. It has such a test itself, but a page of settings should not load it for that. */
function isBackgroundEffectSupported(): boolean {
  const offers = (...names: string[]) => names.every((name) => name in globalThis);
  if (!offers("document", "OffscreenCanvas", "VideoFrame", "createImageBitmap")) return false;
  const canvas = document.createElement("canvas");
  if (!offers("MediaStreamTrackGenerator", "MediaStreamTrackProcessor") && !canvas.captureStream) return false;
  const graphics = canvas.getContext("webgl2");
  // A page may hold only a few of these.
  graphics?.getExtension("WEBGL_lose_context")?.loseContext();
  return graphics !== null;
}
