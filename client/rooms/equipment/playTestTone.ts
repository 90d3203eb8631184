const TONE_SECONDS = 0.5;

/** On the system's loudspeaker when none is named. */
export async function playTestTone(speakerId: string): Promise<void> {
  const context: AudioContext & { setSinkId?(id: string): Promise<void> } = new AudioContext();
  try {
    if (speakerId) await context.setSinkId?.(speakerId);
    await context.resume();
    const tone = new OscillatorNode(context, { frequency: 660 });
    tone.connect(new GainNode(context, { gain: 0.08 })).connect(context.destination);
    tone.onended = () => void context.close();
    tone.start();
    tone.stop(context.currentTime + TONE_SECONDS);
  } catch (error) {
    void context.close();
    throw error;
  }
}
