import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ringbackUrl } from "./builtInSounds.ts";
import { CallAudioPlayer } from "./CallAudioPlayer.ts";

const RING = { id: "call", kind: "incoming", invitationGeneration: 1 } as const;

async function startPlayer() {
  await userEvent.keyboard("{Enter}");
  const player = new CallAudioPlayer();
  const started = vi.spyOn(AudioBufferSourceNode.prototype, "start").mock.contexts as AudioBufferSourceNode[];
  const stopped = vi.spyOn(AudioScheduledSourceNode.prototype, "stop").mock.contexts;
  onTestFinished(() => {
    player.dispose();
    vi.restoreAllMocks();
  });
  const sounding = () => started.filter((source) => !stopped.includes(source));
  const seconds = () => expect.poll(() => sounding().map(({ buffer }) => buffer?.duration), { timeout: 15_000 });
  return { player, started, sounding, seconds };
}

test("an invitation rings in one loop, never again once silenced, and anew when it is repeated", async () => {
  const { player, started, sounding, seconds } = await startPlayer();
  player.setCall(RING);
  await seconds().toHaveLength(1);
  player.setCall({ ...RING });
  expect(sounding()).toMatchObject([{ loop: true }]);
  player.silenceCall(RING.id, 1);
  player.setCall(RING);
  await player.unlock();
  expect(sounding()).toEqual([]);

  player.setCall({ ...RING, invitationGeneration: 2 });
  await seconds().toHaveLength(1);
  expect(started).toHaveLength(2);
});

test("an own melody gets a pause, and one that is gone gives way to the built-in ringtone", async () => {
  const { player, sounding, seconds } = await startPlayer();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  player.setCall({ id: "outgoing", kind: "ringback" });
  await seconds().toHaveLength(1);
  const melody = sounding()[0]?.buffer?.duration ?? 0;
  player.setCall({ ...RING, url: ringbackUrl });
  await seconds().toEqual([expect.closeTo(melody + 2)]);

  player.setCall({ ...RING, url: `blob:${location.origin}/gone` });
  await seconds().toHaveLength(1);
  expect(warn).toHaveBeenCalledWith("Call audio: custom_ringtone_unavailable");
});
