import { untilAborted } from "../../../core/scheduling/abortableDelay.ts";

/** Gives disabled tracks. A capture that arrives after the signal, as when a prompt is answered late, is stopped. */
export async function captureMicrophone(
  constraints: MediaTrackConstraints,
  { isolated, signal }: { isolated: boolean; signal: AbortSignal },
): Promise<MediaStream> {
  signal.throwIfAborted();
  const request = { audio: constraints, video: false };
  const capturing = isolated ? captureInFrame(request) : navigator.mediaDevices.getUserMedia(request);
  const disabled = capturing.then((stream) => {
    for (const track of stream.getTracks()) track.enabled = false;
    return stream;
  });
  try {
    return await untilAborted(disabled, signal, "Microphone capture cancelled");
  } catch (error) {
    disabled.then(stopStream, () => {});
    throw error;
  }
}

export function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/**
 * On macOS the microphone is captured in a document of its own, apart from the page's other captures.
 * Removing the frame ends its tracks, so it stays as long as one of them lives.
 */
async function captureInFrame(request: MediaStreamConstraints): Promise<MediaStream> {
  const frame = document.createElement("iframe");
  frame.hidden = true;
  frame.ariaHidden = "true";
  frame.dataset.velmoMicrophoneCapture = "";
  document.body.append(frame);
  try {
    const devices = frame.contentWindow?.navigator.mediaDevices;
    if (!devices?.getUserMedia)
      throw new Error("Не удалось подготовить захват микрофона. Попробуйте включить его ещё раз.");
    const stream = await devices.getUserMedia(request);
    keepFrameWhileLive(frame, stream.getTracks());
    return stream;
  } catch (error) {
    frame.remove();
    throw error;
  }
}

function keepFrameWhileLive(frame: HTMLIFrameElement, tracks: MediaStreamTrack[]): void {
  const removeWhenOver = () => {
    if (tracks.every(({ readyState }) => readyState === "ended")) frame.remove();
  };
  for (const track of tracks) {
    // Stopping a track fires no event.
    const stop = track.stop.bind(track);
    track.stop = () => {
      stop();
      removeWhenOver();
    };
    track.addEventListener("ended", removeWhenOver);
  }
  removeWhenOver();
}
