import { defineResource } from "../../runtime/runtime.ts";

interface Tone {
  frequency: number;
  duration: number;
  volume: number;
}

const SILENCE = 0.0001;

/** Two short tones. Browsers allow sound only after a gesture, so before that nothing plays. */
class NotificationTone {
  #context: AudioContext | null = null;
  #isPlaying = false;

  play(): void {
    if (!navigator.userActivation?.hasBeenActive) return;
    const context = (this.#context ??= new AudioContext());
    context.resume().catch(() => console.warn("[notifications] sound is not allowed"));
    // Several at once would be as many times as loud.
    if (this.#isPlaying) return;
    const start = context.currentTime + 0.01;
    playTone(context, start, { frequency: 920, duration: 0.11, volume: 0.045 });
    const last = playTone(context, start + 0.12, { frequency: 1160, duration: 0.09, volume: 0.032 });
    this.#isPlaying = true;
    // A running context computes silence and keeps the sound device open for the rest of the day.
    last.onended = () => {
      this.#isPlaying = false;
      void context.suspend();
    };
  }
}

export const notificationTone = defineResource("notificationTone", "device", () => new NotificationTone());

function playTone(context: AudioContext, start: number, { frequency, duration, volume }: Tone): OscillatorNode {
  const oscillator = new OscillatorNode(context, { type: "sine", frequency });
  const amplifier = new GainNode(context);
  amplifier.gain
    .setValueAtTime(SILENCE, start)
    .exponentialRampToValueAtTime(volume, start + 0.02)
    .exponentialRampToValueAtTime(SILENCE, start + duration);
  oscillator.connect(amplifier).connect(context.destination);
  oscillator.start(start);
  oscillator.stop(start + duration + 0.03);
  return oscillator;
}
