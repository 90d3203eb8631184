import type { Room } from "livekit-client";
import { mediaClient } from "../room/mediaClient.ts";
import { monotonicNowMs } from "./monotonicNowMs.ts";

const WARM_FOR_MS = 60_000;
const MAX_ADDRESSES = 4;

/** Never connected, a room listens for changed devices for ever: one is enough. */
let room: Room | undefined;

/** Has the name resolved and the connection opened while a call is still only likely. Joins nothing. */
export const warmMediaConnection = createConnectionWarmer(() => (room ??= mediaClient.createRoom()));

export function createConnectionWarmer(
  client: () => Pick<Room, "prepareConnection">,
  now = monotonicNowMs,
): (address: string) => void {
  const warmedAt = new Map<string, number>();

  async function prepare(address: string) {
    try {
      await client().prepareConnection(address);
    } catch {
      // The join itself will tell the user, if the server is really out of reach.
      warmedAt.delete(address);
    }
  }

  return (address) => {
    if (!/^wss?:\/\//i.test(address) || now() - (warmedAt.get(address) ?? -Infinity) < WARM_FOR_MS) return;
    warmedAt.delete(address);
    for (const oldest of warmedAt.keys()) if (warmedAt.size >= MAX_ADDRESSES) warmedAt.delete(oldest);
    warmedAt.set(address, now());
    void prepare(address);
  };
}
