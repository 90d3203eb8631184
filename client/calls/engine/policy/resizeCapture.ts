import type { LocalTrack } from "livekit-client";

/** How wide the layers below the full picture were when they were published. */
const layerWidths = new WeakMap<RTCRtpSender, number[]>();

/**
 * Gives a capture other constraints, and keeps the size of the smaller layers that are sent of it. They are fractions
 * of the capture, so viewers of a lowered one would get a blur in place of the size that they asked for.
 */
export async function resizeCapture(
  { sender }: LocalTrack,
  capture: MediaStreamTrack,
  constraints: MediaTrackConstraints,
): Promise<void> {
  const published = capture.getSettings().width;
  if (sender && published && !layerWidths.has(sender)) {
    const layers = sender.getParameters().encodings.slice(0, -1);
    layerWidths.set(
      sender,
      layers.map(({ scaleResolutionDownBy = 1 }) => published / scaleResolutionDownBy),
    );
  }
  await capture.applyConstraints(constraints);

  const widths = (sender && layerWidths.get(sender)) ?? [];
  const { width } = capture.getSettings();
  if (!sender || !width || widths.length === 0) return;
  const parameters = sender.getParameters();
  widths.forEach((layerWidth, index) => {
    const layer = parameters.encodings[index];
    if (layer) layer.scaleResolutionDownBy = Math.max(1, width / layerWidth);
  });
  // Not awaited: it settles with the encoder, seconds later.
  sender.setParameters(parameters).catch((error: unknown) => console.debug("[call] layers kept their scale", error));
}
