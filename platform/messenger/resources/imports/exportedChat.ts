import { asList, asRecord, asText, isFiniteNumber, isRecord, trimmedText } from "../../../../shared/untrusted.ts";
import { Refusal } from "../../http/replies.ts";

// What an exported chat looks like: `result.json`, beside the pictures and files that it names.
//
//   { "id": 9, "name": "Поход", "messages": [
//     { "id": 1, "type": "service", "action": "topic_created", "title": "Маршрут" },
//     { "id": 2, "type": "message", "date_unixtime": "1764575400", "from_id": "user7", "from": "Анна",
//       "text": "Выходим в семь", "photo": "photos/map.jpg", "reply_to_message_id": 1 },
//     { "id": 3, "type": "message", …, "text": ["Билеты: ", { "type": "link", "text": "rzd.ru" }], "file": "files/a.pdf" } ] }
//
// `date` in local time does as well. A message belongs to the topic whose opening it answers, be it through others.

export interface ExportedChat {
  id: string;
  title: string;
  messages: ExportedMessage[];
  /** Without the one that holds what belongs to no topic. */
  topics: Map<string, string>;
}

export interface ExportedMessage {
  id: string;
  time: number;
  authorId: string;
  authorName: string;
  text: string;
  /** As the archive names it. */
  filePath?: string;
  fileName?: string;
  voiceSeconds?: number;
  replyToId?: string;
  /** Empty outside every topic. */
  topicId: string;
}

export function readExportedChat(json: string): ExportedChat {
  const chat = asRecord(parse(json));
  if (!Array.isArray(chat.messages)) {
    const isWholeAccount = isRecord(chat.chats);
    throw new Refusal(
      400,
      "invalid_export",
      isWholeAccount
        ? "В архиве несколько чатов. Экспортируйте один чат из его меню."
        : "В файле result.json нет сообщений. Экспортируйте историю ещё раз в формате JSON.",
    );
  }
  const entries = chat.messages.map(asRecord);
  const topics = new Map(
    entries.flatMap((entry) =>
      entry.action === "topic_created" ? [[idOf(entry.id), trimmedText(entry.title) || "Тема"] as const] : [],
    ),
  );
  const topicIds = new Map<string, string>();
  const messages: ExportedMessage[] = [];
  for (const entry of entries) {
    const replyToId = idOf(entry.reply_to_message_id) || undefined;
    const topicId = topics.has(replyToId ?? "") ? (replyToId ?? "") : (topicIds.get(replyToId ?? "") ?? "");
    const message = entry.type === "message" ? readMessage(entry) : undefined;
    if (!message) continue;
    topicIds.set(message.id, topicId);
    messages.push({ ...message, topicId, replyToId: topics.has(replyToId ?? "") ? undefined : replyToId });
  }
  messages.sort((one, other) => one.time - other.time);
  return { id: idOf(chat.id) || "chat", title: trimmedText(chat.name) || "Чат", messages, topics };
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    throw new Refusal(400, "invalid_export", "Файл result.json поврежден. Экспортируйте историю ещё раз.");
  }
}

/** Nothing of a message that has no time or nobody's name. */
function readMessage(entry: Record<string, unknown>): Omit<ExportedMessage, "topicId"> | undefined {
  const seconds = Number(entry.date_unixtime);
  const time = seconds > 0 ? seconds * 1000 : Date.parse(asText(entry.date));
  const authorName = trimmedText(entry.from) || "Удаленный аккаунт";
  const id = idOf(entry.id);
  if (!id || !Number.isFinite(time)) return undefined;
  return {
    id,
    // Nobody has written in the future.
    time: Math.min(time, Date.now()),
    authorId: idOf(entry.from_id) || authorName,
    authorName,
    text: plainText(entry.text),
    filePath: trimmedText(entry.photo) || trimmedText(entry.file) || undefined,
    fileName: trimmedText(entry.file_name) || undefined,
    voiceSeconds: entry.media_type === "voice_message" ? Number(entry.duration_seconds) || 1 : undefined,
  };
}

/** A text with links and marks comes in pieces. */
function plainText(text: unknown): string {
  if (typeof text === "string") return text;
  return asList(text)
    .map((piece) => {
      if (typeof piece === "string") return piece;
      const { text: words, href } = asRecord(piece);
      return asText(href) ? `${asText(words)} (${asText(href)})` : asText(words);
    })
    .join("");
}

function idOf(value: unknown): string {
  return isFiniteNumber(value) ? String(value) : trimmedText(value);
}
