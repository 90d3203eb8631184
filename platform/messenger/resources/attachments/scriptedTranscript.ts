import type { StoredTranscript } from "../../organisation.ts";

const WAV_HEADER_BYTES = 44;
/** Of 32,767. */
const QUIETEST_SPEECH = 200;
const SENTENCE_MS = 4000;
/** The first try at a longer note runs out of time, so that a retry can be seen. */
const LONG_NOTE_MS = 30_000;

const SENTENCES = [
  "Коллеги, коротко по запуску.",
  "Карты приехали во все пилотные отделения.",
  "Терминалы проверили, оплата проходит с первого касания.",
  "Остался один вопрос по памятке, вернусь к нему после обеда.",
  "Если что-то срочное, пишите сюда.",
];

/** Nothing listens here. The text is made up, as long as the note; silence and broken sound are told truly. */
export function scriptedTranscript(audio: Buffer | undefined, durationMs: number, isRetry: boolean): StoredTranscript {
  if (!audio) return { status: "failed", reason: "source_deleted" };
  if (audio.toString("latin1", 8, 12) !== "WAVE") return { status: "failed", reason: "invalid_source" };
  if (!hasSound(audio)) return { status: "skipped", reason: "no_speech" };
  if (durationMs > LONG_NOTE_MS && !isRetry) {
    return { status: "failed", error: "Сервис расшифровки не ответил вовремя.", canRetry: true };
  }
  return { status: "completed", text: SENTENCES.slice(0, Math.ceil(durationMs / SENTENCE_MS)).join(" ") };
}

function hasSound(wav: Buffer): boolean {
  for (let at = WAV_HEADER_BYTES; at + 1 < wav.length; at += 2) {
    if (Math.abs(wav.readInt16LE(at)) > QUIETEST_SPEECH) return true;
  }
  return false;
}
