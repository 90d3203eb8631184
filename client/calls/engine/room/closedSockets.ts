import type { Room } from "livekit-client";

type Signalling = Room["engine"]["client"];

const mended = new WeakSet<Signalling>();
const readers = new WeakMap<Signalling, ReadableStreamDefaultReader>();

/**
 * The media library waits for ever for what a closed socket may yet say, and whatever waits stays in memory, with the
 * room around it. This ends the waiting, for each room there will be.
 */
export function endReadingClosedSockets({ engine }: Room): void {
  const signalling = Object.getPrototypeOf(engine.client) as Signalling;
  if (mended.has(signalling)) return;
  mended.add(signalling);
  const { startReadingLoop, close } = signalling;

  signalling.startReadingLoop = function (...values) {
    readers.set(this, values[0]);
    return startReadingLoop.apply(this, values);
  };
  signalling.close = async function (...values) {
    await close.apply(this, values);
    // One whose socket failed has ended with it, and says so again.
    await readers
      .get(this)
      ?.cancel()
      .catch(() => {});
  };
}
