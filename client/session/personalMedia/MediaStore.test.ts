import { resolveObjectURL } from "node:buffer";
import { expect, test, vi } from "vitest";
import { encodeRingtoneWav } from "./ringtoneWav.ts";
import type { CallRingtone } from "../../records/session.ts";
import { type MediaState, MediaStore } from "./MediaStore.ts";
import { RINGTONE } from "./ringtone.ts";

const WAV = new File([encodeRingtoneWav(new Float32Array(8))], "ringtone.wav", { type: "audio/wav" });

function ringtone(revision: number): CallRingtone {
  const id = `00000000-0000-0000-0000-00000000000${revision}`;
  return { revision, audio: { id, content_type: "audio/wav", asset_url: `/v1/profile/me/ringtone/assets/${id}` } };
}

function storeWith(onServer: CallRingtone, cached?: { setting: CallRingtone; blob: Blob }) {
  const api = {
    get: vi.fn(async () => onServer),
    download: vi.fn(async (): Promise<Blob> => WAV),
    upload: vi.fn(async (): Promise<unknown> => ringtone(9)),
    reset: vi.fn(),
  };
  const cache = { read: vi.fn(async () => cached), save: vi.fn(async () => undefined) };
  const states: MediaState<CallRingtone>[] = [];
  const onChange = (state: MediaState<CallRingtone>) => void states.push(state);
  const store = new MediaStore({ kind: { ...RINGTONE, api }, cache, accessToken: () => "token", onChange });
  return { store, api, cache, states, state: () => states.at(-1) };
}

const loaded = (revision: number) => ({ setting: { revision }, url: expect.stringMatching(/^blob:/), error: "" });

test.for([
  { copy: "whole", blob: WAV, downloads: 0 },
  { copy: "damaged", blob: new Blob(["noise"]), downloads: 1 },
])("the cached revision outranks an older one of the server; its file is $copy", async ({ blob, downloads }) => {
  const { store, api, state } = storeWith(ringtone(2), { setting: ringtone(3), blob });
  await store.start();
  expect(state()).toMatchObject(loaded(3));
  expect(api.download).toHaveBeenCalledTimes(downloads);
});

test("a failed download is told and tried again by the next refresh, cache or no cache", async () => {
  const { store, api, cache, state } = storeWith(ringtone(1));
  cache.read.mockRejectedValue(new Error("No storage"));
  api.download.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  await store.start();
  expect(state()).toMatchObject({ url: "", error: RINGTONE.texts.loadFailed, cacheFailed: true });
  await store.refresh();
  expect(state()).toMatchObject(loaded(1));
});

test("one revision is downloaded once, and a slow file never replaces a newer one", async () => {
  const { store, api, state } = storeWith(ringtone(1));
  const slow = Promise.withResolvers<Blob>();
  api.download.mockReturnValueOnce(slow.promise);
  const overtaken = Promise.all([store.accept(ringtone(1)), store.accept(ringtone(1))]);
  await vi.waitFor(() => expect(api.download).toHaveBeenCalled(), 10_000);
  await store.accept(ringtone(2));
  const newer = state()?.url ?? "";
  slow.resolve(WAV);
  await overtaken;
  expect(api.download).toHaveBeenCalledTimes(2);
  expect(state()).toMatchObject({ ...loaded(2), url: newer });

  await store.accept({ revision: 3, audio: null });
  expect(state()?.url).toBe("");
  expect(resolveObjectURL(newer)).toBeUndefined();
});

test("an upload is in force without a download, and the only one at a time", async () => {
  const { store, api, state } = storeWith(ringtone(1));
  expect(await Promise.all([store.upload(WAV), store.upload(WAV), store.reset()])).toEqual([true, false, false]);
  expect(state()).toMatchObject({ ...loaded(9), busy: false });
  expect(api.download).not.toHaveBeenCalled();
});

test.for([
  { file: new File(["x"], "a.ogg", { type: "audio/ogg" }), error: RINGTONE.texts.refusedFile },
  { file: new File(["noise"], "a.wav", { type: "audio/wav" }), error: "Не удалось открыть мелодию." },
  { file: WAV, error: RINGTONE.texts.invalidReply },
])("an upload fails with: $error", async ({ file, error }) => {
  const { store, api, state } = storeWith(ringtone(1));
  api.upload.mockResolvedValue({
    revision: 1,
    audio: { ...ringtone(1).audio, asset_url: "https://elsewhere.example" },
  });
  expect(await store.upload(file)).toBe(false);
  expect(state()).toMatchObject({ setting: { revision: 0 }, busy: false, error });
});

test("a stopped store says nothing more", async () => {
  const { store, api, states } = storeWith(ringtone(1));
  api.download.mockImplementation(async () => {
    store.stop();
    states.length = 0;
    return WAV;
  });
  await store.start();
  await store.accept(ringtone(2));
  expect(states).toEqual([]);
});
