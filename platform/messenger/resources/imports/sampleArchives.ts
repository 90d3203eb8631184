import { readFileSync } from "node:fs";
import { strToU8, zipSync } from "fflate";

interface SampleMessage {
  from: string;
  text: string;
  /** A sample picture or document. */
  file?: string;
  /** The opening of a topic, or a message. */
  replyTo?: number;
}

const SAMPLES = new URL("../attachments/samples/", import.meta.url);
const MINUTE = 60;
const DAY = 86_400;

const TRIP: SampleMessage[] = [
  { from: "Марина", text: "Билеты до Горно-Алтайска взяла, вылет в 6:40" },
  { from: "Павел", text: "Отлично! Беру штатив и тёплые перчатки" },
  { from: "Марина", text: "Вот рассвет, ради которого всё затевалось", file: "altai-dawn.webp" },
  { from: "Павел", text: "Это же готовая обложка для карты", replyTo: 3 },
  { from: "Марина", text: "", file: "altai-lake.webp" },
  { from: "Марина", text: "А ночью вот так. Палатку чуть не сдуло", file: "altai-night.webp" },
  { from: "Павел", text: "Покажу на летучке. Кто ещё едет в следующий раз?" },
  { from: "Лена, проводник", text: "Группа на май уже набирается, пишите заранее" },
];

const FORUM: SampleMessage[] = [
  { from: "Игорь Белов", text: "Всем привет! Пишите по темам, так проще искать" },
  { from: "Игорь Белов", text: "Памятка кассира, новая редакция", file: "branch-guide.pdf", replyTo: 101 },
  { from: "Светлана", text: "Раздел про размен стал понятнее, спасибо", replyTo: 2 },
  { from: "Светлана", text: "Как вы украшаете зал к праздникам?", replyTo: 102 },
  { from: "Тимофей", text: "Мы вешаем фотографии города", file: "city.webp", replyTo: 4 },
];

/** Two archives to try an import with: a chat, and a forum with two topics. */
export function sampleArchives(): { "chat-export.zip": Uint8Array; "forum-export.zip": Uint8Array } {
  return {
    "chat-export.zip": exportArchive(7001, "Поездка на Алтай", TRIP),
    "forum-export.zip": exportArchive(7002, "Отделения: обмен опытом", FORUM, { 101: "Касса", 102: "Оформление зала" }),
  };
}

/** As the export of a chat would be, with its files beside it. Messages count from 1. */
export function exportArchive(
  id: number,
  name: string,
  messages: readonly SampleMessage[],
  topics: Record<number, string> = {},
): Uint8Array {
  // Older than the sample's chats, but not by a year, which the days in a chat would not name.
  const start = Math.floor(Date.now() / 1000) - 120 * DAY;
  const openings = Object.entries(topics).map(([topicId, title]) => ({
    id: Number(topicId),
    type: "service",
    action: "topic_created",
    title,
  }));
  const people = [...new Set(messages.map(({ from }) => from))];
  const entries = messages.map(({ from, text, file, replyTo }, index) => ({
    id: index + 1,
    type: "message",
    date_unixtime: String(start + index * 7 * MINUTE),
    from,
    from_id: `user${id}${people.indexOf(from)}`,
    text,
    ...(file && { [file.endsWith(".webp") ? "photo" : "file"]: `files/${file}` }),
    ...(replyTo && { reply_to_message_id: replyTo }),
  }));
  const files = messages.flatMap(({ file }) =>
    file ? [[`files/${file}`, readFileSync(new URL(file, SAMPLES))] as const] : [],
  );
  const json = JSON.stringify({ id, name, messages: [...openings, ...entries] });
  return zipSync({ "result.json": strToU8(json), ...Object.fromEntries(files) });
}
