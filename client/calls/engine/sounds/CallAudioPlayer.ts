import { defaultRingtoneUrl, ringbackUrl } from "./builtInSounds.ts";

export interface RingingCall {
  id: string;
  kind: "incoming" | "ringback";
  invitationGeneration?: number;
  /** The user's own ringtone. */
  url?: string;
}

const REMEMBERED_SILENCES = 256;
/** The built-in files hold their own pause; a user's melody gets this one. */
const PAUSE_SECONDS = 2;

/** Ringtone and ringback, one at a time. An invitation that has stopped ringing never rings again. */
export class CallAudioPlayer {
  #context: AudioContext | null = null;
  #call: RingingCall | null = null;
  /** Lasts from the start of a sound's loading to the end of its playing. */
  #playback: AbortController | null = null;
  readonly #builtIn = new Map<string, AudioBuffer>();
  readonly #silenced = new Set<string>();

  /** A page that nobody has touched may not sound, so a gesture during the ringing calls this too. */
  async unlock(): Promise<void> {
    if (!this.#call) return;
    try {
      if (!this.#context || this.#context.state === "closed") this.#open();
      await this.#context?.resume();
      await this.#play();
    } catch {
      report("playback_blocked");
    }
  }

  setCall(call: RingingCall | null): void {
    const held = this.#call;
    if (!call || this.#silenced.has(keyOf(call))) return this.stop();
    if (held && keyOf(held) !== keyOf(call)) this.#rememberSilenced(keyOf(held));
    else if (held?.kind === call.kind && held.url === call.url) return;
    this.#replace(call);
    void this.unlock();
  }

  silenceCall(id: string, invitationGeneration = 0): void {
    const key = keyOf({ id, invitationGeneration });
    this.#rememberSilenced(key);
    if (this.#call && keyOf(this.#call) === key) this.stop();
  }

  stop(): void {
    if (!this.#call) return;
    this.#rememberSilenced(keyOf(this.#call));
    this.#replace(null);
    // A running context keeps the sound device open for the rest of the day.
    if (this.#context?.state === "running") void this.#context.suspend();
  }

  dispose(): void {
    this.#replace(null);
    if (this.#context?.state !== "closed") void this.#context?.close();
    this.#context = null;
    this.#silenced.clear();
  }

  #open() {
    const context = (this.#context = new AudioContext());
    this.#builtIn.clear();
    this.#replace(this.#call);
    context.onstatechange = () => void (context.state === "suspended" ? this.unlock() : this.#play());
  }

  #replace(call: RingingCall | null) {
    this.#playback?.abort();
    this.#playback = null;
    this.#call = call;
  }

  #rememberSilenced(key: string) {
    this.#silenced.add(key);
    const [oldest = ""] = this.#silenced;
    if (this.#silenced.size > REMEMBERED_SILENCES) this.#silenced.delete(oldest);
  }

  async #play() {
    const context = this.#context;
    if (context?.state !== "running" || !this.#call || this.#playback) return;
    const { signal } = (this.#playback = new AbortController());
    try {
      const buffer = await this.#soundOf(this.#call, context, signal);
      if (signal.aborted) return;
      const source = new AudioBufferSourceNode(context, { buffer, loop: true });
      source.connect(context.destination);
      source.start();
      signal.addEventListener("abort", () => {
        source.stop();
        source.disconnect();
      });
    } catch {
      if (signal.aborted) return;
      this.#playback = null;
      report("playback_failed");
    }
  }

  async #soundOf({ kind, url }: RingingCall, context: AudioContext, signal: AbortSignal): Promise<AudioBuffer> {
    if (kind === "incoming" && url) {
      try {
        return withPause(await decode(url, context, signal));
      } catch {
        signal.throwIfAborted();
        report("custom_ringtone_unavailable");
      }
    }
    const address = kind === "ringback" ? ringbackUrl : defaultRingtoneUrl;
    const buffer = this.#builtIn.get(address) ?? (await decode(address, context));
    this.#builtIn.set(address, buffer);
    return buffer;
  }
}

function keyOf({ id, invitationGeneration = 0 }: Pick<RingingCall, "id" | "invitationGeneration">): string {
  return `${id}:${invitationGeneration}`;
}

async function decode(url: string, context: AudioContext, signal?: AbortSignal): Promise<AudioBuffer> {
  const reply = await fetch(url, { signal });
  if (!reply.ok) throw new Error("asset_unavailable");
  return context.decodeAudioData(await reply.arrayBuffer());
}

function withPause(melody: AudioBuffer): AudioBuffer {
  const { numberOfChannels, sampleRate } = melody;
  const length = melody.length + Math.round(PAUSE_SECONDS * sampleRate);
  const longer = new AudioBuffer({ numberOfChannels, sampleRate, length });
  for (let channel = 0; channel < numberOfChannels; channel++) {
    longer.copyToChannel(melody.getChannelData(channel), channel);
  }
  return longer;
}

function report(problem: "playback_blocked" | "custom_ringtone_unavailable" | "playback_failed"): void {
  console.warn(`Call audio: ${problem}`);
}
