import { mkdtempSync, readdirSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createCanvas } from "@napi-rs/canvas";
import { expect, onTestFinished, test } from "vitest";
import type { MessagePage } from "../../../../client/records/message.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { startMessengerServer, type MessengerServer } from "../../server.ts";
import { callerAs, listen, testServer } from "../../testClient.ts";
import { pictureSize } from "./pictureSize.ts";
import { sampleUpload, uploader } from "./testUploads.ts";

const { pavel, marina, ilya } = PEOPLE;
const CHAT = CHATS.pavelMarina.id;
const MESSAGES = `/v1/conversations/${CHAT}/messages`;

function read(server: MessengerServer, url: string | undefined, headers = {}, reader = marina) {
  const Authorization = `Bearer ${server.mintSession(reader.id).accessToken}`;
  return fetch(`${server.origin}/api${url}`, { headers: { Authorization, ...headers } });
}

test("a file is served in parts and for saving, to those who see its message, and never as a live page", async () => {
  const server = await testServer();
  const sent = await uploader(server, pavel.id, CHAT)([new File(["0123456789"], "отчёт.html", { type: "text/html" })]);
  const url = sent.attachments?.[0]?.url;

  for (const [Range, status, content, told] of [
    ["bytes=2-4", 206, "234", "bytes 2-4/10"],
    ["bytes=7-", 206, "789", "bytes 7-9/10"],
    ["bytes=-2", 206, "89", "bytes 8-9/10"],
    ["bytes=8-99", 206, "89", "bytes 8-9/10"],
    ["bytes=10-", 416, "", "bytes */10"],
    ["lines=1-2", 200, "0123456789", null],
  ]) {
    const part = await read(server, url, { Range });
    expect([part.status, await part.text(), part.headers.get("Content-Range")]).toEqual([status, content, told]);
  }
  const { headers } = await read(server, `${url}?download=1`);
  expect(headers.get("Content-Disposition")).toMatch(/^attachment;/);
  expect(headers.get("Content-Security-Policy")).toContain("sandbox");
  expect((await read(server, url, {}, ilya)).status).toBe(404);
  await callerAs(server, pavel)(`DELETE ${MESSAGES}/${sent.id}`);
  expect((await read(server, url)).status).toBe(404);
});

test("uploads lie beside the state, outlive a restart, and go with their message", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmo-state-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const stateFile = join(folder, "state");
  const first = await startMessengerServer({ stateFile, answers: false });
  const send = uploader(first, pavel.id, CHAT);
  const kept = await send([new File([new Uint8Array(3_000_000)], "архив.zip")]);
  const deleted = await send([new File(["черновик"], "черновик.txt")]);
  await callerAs(first, pavel)(`DELETE ${MESSAGES}/${deleted.id}`);
  await first.close();
  expect(statSync(stateFile).size).toBeLessThan(3_000_000);

  const second = await testServer({ stateFile });
  expect((await (await read(second, kept.attachments?.[0]?.url)).blob()).size).toBe(3_000_000);
  expect(readdirSync(`${stateFile}.files`)).toHaveLength(1);
});

test("pictures and videos are measured, pictures made small; a broken one stands in for itself, a vast one is a file", async () => {
  const server = await testServer();
  const canvas = createCanvas(2000, 1000);
  const png = canvas.toBuffer("image/png");
  const vast = Buffer.from(png);
  vast.writeUInt32BE(900_000, 16);
  // Says that the phone was held upright.
  const exif = Buffer.from("ffe1001e4578696600004d4d002a000000080001011200030000000100060000", "hex");
  const jpeg = canvas.toBuffer("image/jpeg");
  const upright = Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)]);
  const contents = [png, upright, png.subarray(0, 30), vast, png.subarray(0, 18), Buffer.alloc(0)];

  const { id, attachments = [] } = await uploader(
    server,
    pavel.id,
    CHAT,
  )(contents.map((bytes) => new File([new Uint8Array(bytes)], "фото", { type: "image/png" })));
  expect(attachments.map(({ width }) => width)).toEqual([2000, 1000, 2000, undefined, undefined, undefined]);
  expect(attachments[3]?.kind).toBe("file");
  const video = await uploader(server, pavel.id, CHAT)([sampleUpload("card-promo.mp4", "video/mp4")]);
  expect(video.attachments).toMatchObject([{ width: 640, height: 360 }]);
  const thumbnails = await Promise.all(
    attachments
      .slice(0, 3)
      .map(async ({ thumbnail_url }) => pictureSize(await (await read(server, thumbnail_url)).bytes())),
  );
  expect(thumbnails).toEqual([
    { width: 840, height: 420 },
    { width: 420, height: 840 },
    { width: 2000, height: 1000 },
  ]);
  expect(await server.request(pavel.id, `POST /v1/conversations/${CHAT}/messages/${id}/pin`)).toHaveProperty(
    "pinned_messages.0.image_thumbnail_url",
    attachments[0]?.thumbnail_url,
  );
});

test("nobody can freeze the pages of others: with a GIF or a drawing in a chat, an address of their own, or a photo", async () => {
  const server = await testServer();
  const gif = Buffer.alloc(30);
  gif.write("GIF89a");
  gif.writeUInt32LE(0x3000_3000, 6);
  const bitmap = Buffer.alloc(62);
  bitmap.write("BM");
  bitmap.writeInt32LE(20_000, 18);
  bitmap.writeInt32LE(-20_000, 22);
  const files = [
    new File([gif], "а.gif", { type: "image/gif" }),
    new File(["<svg/>"], "б.svg", { type: "image/svg+xml" }),
    new File([bitmap], "в.png", { type: "image/png" }),
  ] as const;
  const { attachments } = await uploader(server, pavel.id, CHAT)(files);
  expect(attachments?.map(({ kind }) => kind)).toEqual(["file", "file", "file"]);

  const call = callerAs(server, pavel);
  expect(await call(`POST ${MESSAGES}`, { gif_url: "https://evil.example/" })).toMatchObject({ code: "unknown_gif" });
  gif.writeUInt32LE(0x0600_0600, 6);
  const photo = new FormData();
  photo.append("photo", new File([gif], "я.png", { type: "image/png" }));
  expect(await call("PUT /v1/profile/me/photo", photo)).toMatchObject({ code: "invalid_photo" });
});

test("a video gets its rendition and a voice note its transcript, or the reason why not", async () => {
  const server = await testServer({ answerPace: 0 });
  const socket = await listen(server, server.mintSession(marina.id).accessToken);
  const send = uploader(server, pavel.id, CHAT);
  const call = callerAs(server, marina);

  const video = await send([sampleUpload("card-promo.mp4", "video/mp4")]);
  const playback_url = `${video.attachments?.[0]?.url}/playback`;
  await socket.waitFor({ type: "attachment.playback.updated", payload: expect.objectContaining({ playback_url }) });
  expect((await read(server, playback_url)).status).toBe(200);

  const speech = sampleUpload("voice.wav", "audio/wav");
  const silence = new File([speech.slice(0, 44), new Uint8Array(8000)], "voice.wav");
  const notes = [
    await send([speech], { voice_duration_ms: "3000" }),
    await send([silence], { voice_duration_ms: "500" }),
    await send([new File(["?"], "voice.wav")], { voice_duration_ms: "500" }),
    await send([speech], { voice_duration_ms: "45000" }),
  ];
  const outcomes = async () =>
    (await call<MessagePage>(`GET ${MESSAGES}?limit=4`)).messages?.map(
      (note) => note.transcript_reason_code || note.transcript_status,
    );
  await expect.poll(outcomes).toEqual(["completed", "no_speech", "invalid_source", "failed"]);
  const retry = async (index: number) => (await call(`POST ${MESSAGES}/${notes[index]?.id}/transcription/retry`)).http;
  expect([await retry(1), await retry(3)]).toEqual([409, 200]);
  await expect.poll(outcomes).toEqual(["completed", "no_speech", "invalid_source", "completed"]);
});
