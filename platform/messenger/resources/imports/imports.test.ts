/*
 * Runs imports through a real server over HTTP, from upload to rollback. Each test starts its own
 * server on a temporary folder, uploads an archive for a preview, confirms it and waits for the
 * background run to end. Results are then read back through the chat history, the job's counts and
 * the names in the file store. The refusals and failures also check that no files are left behind.
 */
import { existsSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strToU8, zipSync, type Zippable } from "fflate";
import { expect, onTestFinished, test, vi } from "vitest";
import type { TelegramImportJob } from "../../../../client/records/chatImport.ts";
import type { Message } from "../../../../client/records/message.ts";
import { CHATS, PEOPLE, sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { startMessengerServer } from "../../server.ts";
import { exportArchive, sampleArchives } from "./sampleArchives.ts";

const { pavel, marina, olga } = PEOPLE;
const BASE = "/v1/imports/telegram";

async function withServer() {
  const folder = mkdtempSync(join(tmpdir(), "velmo-imports-"));
  const stateFile = join(folder, "state");
  const server = await startMessengerServer({ answers: false, stateFile });
  // The server closes first, so that it no longer uses the folder when that is deleted.
  onTestFinished(async () => {
    await server.close();
    rmSync(folder, { recursive: true });
  });
  const token = server.mintSession(pavel.id).accessToken;
  // A fresh group with no messages of its own, so tests can compare the whole history.
  const { id: chat } = server.createGroup({ title: "Поход", memberIds: [pavel.id, olga.id] });
  const request = <Answer = TelegramImportJob>(route: string, body = {}) =>
    server.request<Answer>(pavel.id, route, body);

  // Uses fetch instead of the request helper because the route takes a form, and returns the
  // status so that refusals can be looked at. For a refusal, job holds the error body with its
  // message.
  async function upload(archive: Uint8Array, target: object = { target_conversation_id: chat }, accessToken = token) {
    const form = new FormData();
    form.set("file", new File([new Uint8Array(archive)], "экспорт.zip", { type: "application/zip" }));
    for (const [name, value] of Object.entries(target)) form.set(name, value);
    const headers = { Authorization: `Bearer ${accessToken}` };
    const answer = await fetch(`${server.origin}${BASE}/preview`, { method: "POST", body: form, headers });
    return { status: answer.status, job: (await answer.json()) as TelegramImportJob & { message?: string } };
  }
  // Confirm answers while the import is still running, so this asks again until the status
  // changes. A failed import is returned too, not thrown.
  async function run({ id }: TelegramImportJob, mappings = {}) {
    await request(`POST ${BASE}/${id}/confirm`, mappings);
    return vi.waitUntil(async () => {
      const job = await request(`GET ${BASE}/${id}`);
      return job.status !== "running" && job;
    }, 10_000);
  }
  const history = async (id = chat) =>
    (await request<{ messages: Message[] }>(`GET /v1/conversations/${id}/messages`)).messages;
  // The folder may not exist before the first file is stored.
  const files = () => (existsSync(`${stateFile}.files`) ? readdirSync(`${stateFile}.files`) : []);
  const before = files();
  /** What has come into the store since the start. */
  const stored = () => files().filter((name) => !before.includes(name));
  return { server, chat, request, upload, run, history, stored };
}

test("a chat arrives in its place with authors and pictures, once, and can be taken back and brought again", async () => {
  const { chat, request, upload, run, history, server } = await withServer();
  // Sent now, while the export's messages are dated about 120 days back, so it must come last of
  // nine.
  server.post(pavel.id, chat, "Сегодняшнее");
  const archive = sampleArchives()["chat-export.zip"];
  const { job } = await upload(archive);
  expect(job).toMatchObject({ status: "preview", counts: { messages: 8, media: 3, authors: 3 } });
  // Only one author is tied to an account; an empty id leaves the others as senders known by name
  // alone.
  const authors = job.authors?.map((author) => ({
    ...author,
    mapped_user_id: author.display_name === "Павел" ? pavel.id : "",
  }));
  expect(await run(job, { authors })).toMatchObject({ status: "completed", counts: { imported_messages: 8 } });

  const messages = (await history()).toSorted((a, b) => a.created_at.localeCompare(b.created_at));
  // The first eight expected texts come from the result itself, so this line checks the length of
  // nine and the last place of today's message.
  expect(messages.map(({ body }) => body)).toEqual([...messages.slice(0, 8).map(({ body }) => body), "Сегодняшнее"]);
  expect(messages[1]).toMatchObject({ sender_id: pavel.id, imported_from_provider: "telegram" });
  expect(messages[2]).toMatchObject({
    sender_label: "Марина",
    attachments: [{ kind: "image", width: expect.any(Number) }],
  });
  // The fourth message of the export replies to its third, and the link must survive the change to
  // new ids.
  expect(messages[3]?.reply_to_message_id).toBe(messages[2]?.id);

  const again = await upload(archive);
  // The preview already finds all eight. The run counts them afresh, so the next line expects 8
  // and not 16.
  expect(again.job.counts.duplicate_messages).toBe(8);
  expect((await run(again.job)).counts).toMatchObject({ imported_messages: 0, duplicate_messages: 8 });
  expect(await history()).toHaveLength(9);

  await request(`POST ${BASE}/${job.id}/rollback`);
  expect((await history()).map(({ body }) => body)).toEqual(["Сегодняшнее"]);
  const third = await upload(archive);
  // The messages taken back are still known by their keys, so they return as restored ones instead
  // of being added as new.
  expect((await run(third.job)).counts).toMatchObject({ restored_messages: 8, imported_messages: 0 });
  expect(await history()).toHaveLength(9);
});

test("the topics of a forum become chats of the folder, or go where they are sent", async () => {
  const { request, upload, run, history } = await withServer();
  const target = { target_space_id: BANK_SPACE_ID, target_space_folder_id: sampleId("folder Розница") };
  const { job } = await upload(sampleArchives()["forum-export.zip"], target);
  // Topics come in the order of their first messages. The messages outside a topic form the first
  // group, which takes the name of the whole chat and is marked as weak.
  expect(job.topics?.map(({ title, weak_identity }) => [title, weak_identity])).toEqual([
    ["Отделения: обмен опытом", true],
    ["Касса", false],
    ["Оформление зала", false],
  ]);
  // One topic goes to a chat that already exists in the folder; the other two keep no target and
  // get new chats.
  const topics = job.topics?.map((topic) =>
    topic.title === "Касса" ? { ...topic, target_conversation_id: CHATS.launch.id } : topic,
  );
  await run(job, { topics });
  const texts = (await history(CHATS.launch.id)).map(({ body }) => body);
  expect(texts).toContain("Раздел про размен стал понятнее, спасибо");
  const { conversations } = await request<{ conversations: { id: string; title: string }[] }>("GET /v1/conversations");
  const made = conversations.find(({ title }) => title === "Оформление зала");
  // The topic's own two messages; its opening is a service record and does not count.
  expect(await history(made?.id)).toHaveLength(2);

  // With the flag, the chat made by the import goes once it is empty, while the one that was there
  // before stays.
  await request(`POST ${BASE}/${job.id}/rollback`, { cleanup_empty_import_chats: true });
  const left = await request<{ conversations: { title: string }[] }>("GET /v1/conversations");
  expect(left.conversations.map(({ title }) => title)).not.toContain("Оформление зала");
  expect(left.conversations.map(({ title }) => title)).toContain(CHATS.launch.title);
});

const zip = (files: Zippable) => zipSync(files);
const json = (value: unknown) => strToU8(JSON.stringify(value));

// Each row has a name, a function that builds the archive when the test runs, and a pattern for
// the answer's message. The cut-off archive loses its end, where a ZIP keeps its directory. The
// bomb holds 80 * 1024 ** 2 = 83,886,080 zero bytes, which pack into very little.
test.for<[string, () => Uint8Array, RegExp]>([
  ["no archive at all", () => strToU8("<html>"), /не ZIP-архив/],
  [
    "one that was cut off",
    () => sampleArchives()["chat-export.zip"].slice(0, 20_000),
    /не ZIP-архив, или он поврежден/,
  ],
  ["another kind of export", () => zip({ "messages.html": strToU8("<html>") }), /result\.json/],
  ["broken records", () => zip({ "result.json": strToU8("{") }), /поврежден/],
  ["a whole account", () => zip({ "result.json": json({ chats: { list: [] } }) }), /несколько чатов/],
  [
    "names that lead out",
    () => zip({ "../../evil": strToU8("x"), "result.json": json({ messages: [] }) }),
    /поврежден/,
  ],
  [
    "a bomb",
    () => zip({ "result.json": json({ messages: [] }), "a.bin": [new Uint8Array(80 * 1024 ** 2), { level: 9 }] }),
    /слишком велико/,
  ],
])("%s is refused with a clear sentence, and leaves nothing", async ([, archive, text]) => {
  const { upload, stored } = await withServer();
  const { status, job } = await upload(archive());
  expect(status).toBe(400);
  expect(job.message).toMatch(text);
  // The uploaded archive itself must be gone as well.
  expect(stored()).toEqual([]);
});

test("a file that breaks in the middle fails the import whole", async () => {
  const { upload, run, history, stored } = await withServer();
  const archive = exportArchive(1, "Чат", [
    { from: "Анна", text: "Первое", file: "altai-dawn.webp" },
    { from: "Анна", text: "Второе", file: "card-promo.mp4" },
  ]);
  // Both files lie behind the short records; the second one is spoilt.
  archive.fill(0x55, archive.length - 30_000, archive.length - 20_000);
  const { job } = await upload(archive);
  expect(await run(job)).toMatchObject({ status: "failed", errors: [expect.stringMatching(/поврежден/)] });
  expect(await history()).toEqual([]);
  // The first picture had been copied by then, so this covers both its removal and that of the
  // archive.
  expect(stored()).toEqual([]);
});

test("strangers can neither send, follow nor map; a cancelled import keeps no archive", async () => {
  const { server, upload, request, stored } = await withServer();
  const archive = sampleArchives()["chat-export.zip"];
  expect((await upload(archive, undefined, "nobody")).status).toBe(401);
  expect((await upload(archive, { target_conversation_id: CHATS.news.id })).status).toBe(403);
  expect(stored()).toEqual([]);
  const { job } = await upload(archive);
  // Another user's job answers as if it did not exist.
  await expect(server.request(marina.id, `GET ${BASE}/${job.id}`)).rejects.toMatchObject({ status: 404 });
  // Marina is not in the test group, so nobody's messages may be put in her name.
  const authors = job.authors?.map((author) => ({ ...author, mapped_user_id: marina.id }));
  await expect(request(`POST ${BASE}/${job.id}/confirm`, { authors })).rejects.toMatchObject({
    code: "invalid_author",
  });
  // The refused confirm left the job in preview, which is why it can still be cancelled.
  await request(`POST ${BASE}/${job.id}/cancel`);
  expect(stored()).toEqual([]);
});
