import { ensureCaptureAccess } from "../../calls/engine/devices/captureAccess.ts";
import { describeCaptureError } from "../../calls/engine/devices/captureErrorTexts.ts";
import { describeMediaError } from "../../calls/engine/room/mediaErrorTexts.ts";
import { type PcmChunk, toPcmChunk, wavFile } from "./wavFile.ts";

export interface VoiceNote {
  file: File;
  durationMs: number;
}

export interface VoiceRecorder {
  elapsedMs(): number;
  /** "stopped" by its signal, or "cutOff" with the microphone. What was said until then can still be taken. */
  state(): "live" | "stopped" | "cutOff";
  /** Null while nothing has been heard yet. */
  take(): VoiceNote | null;
}

const BUFFER_FRAMES = 4096;
const MICROPHONE_ONLY = { cameraEnabled: false, microphoneEnabled: true };

/** Records until `signal` aborts, which gives the microphone back: also one that is granted only afterwards. */
export async function startVoiceRecorder(signal: AbortSignal): Promise<VoiceRecorder> {
  const access = await ensureCaptureAccess(MICROPHONE_ONLY);
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch((failure: unknown) => {
    const message = describeMediaError(describeCaptureError(failure, MICROPHONE_ONLY, access));
    throw new Error(message, { cause: failure });
  });
  const tracks = stream.getTracks();
  const release = () => tracks.forEach((track) => track.stop());
  if (signal.aborted) release();
  signal.throwIfAborted();
  signal.addEventListener("abort", release);

  const context = new AudioContext();
  signal.addEventListener("abort", () => void context.close());
  const chunks: PcmChunk[] = [];
  const isOver = () => tracks.every((track) => track.readyState === "ended");
  const processor = context.createScriptProcessor(BUFFER_FRAMES, 1, 1);
  processor.onaudioprocess = ({ inputBuffer }) => isOver() || chunks.push(toPcmChunk(inputBuffer.getChannelData(0)));
  // A processor runs only while it leads to the output, to which it gives silence.
  context.createMediaStreamSource(stream).connect(processor).connect(context.destination);

  // Counted in samples: the clock goes on while the computer sleeps.
  const elapsedMs = () => Math.round((chunks.length * BUFFER_FRAMES * 1000) / context.sampleRate);
  return {
    elapsedMs,
    state: () => (signal.aborted ? "stopped" : isOver() ? "cutOff" : "live"),
    take: () =>
      chunks.length > 0
        ? { file: wavFile(`voice-${Date.now()}.wav`, chunks, context.sampleRate), durationMs: elapsedMs() }
        : null,
  };
}
