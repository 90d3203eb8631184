import { asList, asRecord, asText, isInteger } from "../../../shared/untrusted.ts";
import type { BotCommands } from "../../records/botKeyboard.ts";
import type { Message } from "../../records/message.ts";
import { botDataOf } from "./botMessages.ts";

/** Offset and length count UTF-16 units of the body. */
export interface BotEntity {
  type: string;
  offset: number;
  length: number;
  url?: string;
}

export interface BotButton {
  text: string;
  callback_data?: string;
  url?: string;
}

export interface BotMarkup {
  entities: BotEntity[];
  reply_markup: { inline_keyboard: BotButton[][] };
}

export interface TextSegment {
  start: number;
  text: string;
  /** Those that cover all of it. */
  entities: BotEntity[];
}

export interface CommandSuggestion {
  command: string;
  description: string;
}

const LINK_SCHEMES = new Set(["http:", "https:", "tg:"]);
const START_COMMAND = { command: "start", description: "Запустить бота" };

export function parseBotMarkup(message: Message): BotMarkup | undefined {
  const data = botDataOf(message);
  if (!data) return undefined;
  const rows = asList(asRecord(data.reply_markup).inline_keyboard).map((row) => asList(row).flatMap(readButton));
  return {
    entities: asList(data.entities).flatMap(readEntity),
    reply_markup: { inline_keyboard: rows.filter((row) => row.length > 0) },
  };
}

export function latestBotMarkupMessageId(messages: readonly Message[], conversationId: string): string {
  const hasMarkup = (message: Message) =>
    botDataOf(message)?.composer_markup && message.conversation_id === conversationId;
  return messages.findLast(hasMarkup)?.id ?? "";
}

export function splitByEntities(text: string, entities: readonly BotEntity[]): TextSegment[] {
  const kept = entities.filter(({ offset, length }) => offset >= 0 && length > 0 && offset + length <= text.length);
  const edges = kept.flatMap(({ offset, length }) => [offset, offset + length]);
  const cuts = [...new Set([0, text.length, ...edges])].sort((a, b) => a - b);
  return cuts.slice(1).map((end, index) => {
    const start = cuts[index] ?? 0;
    const covering = kept.filter(({ offset, length }) => offset <= start && end <= offset + length);
    return { start, text: text.slice(start, end), entities: covering };
  });
}

export function safeExternalUrl(address: string | undefined): string | undefined {
  const url = URL.parse(address ?? "");
  return url && LINK_SCHEMES.has(url.protocol) && url.hostname ? url.href : undefined;
}

export function botCommandSuggestions(
  bots: readonly BotCommands[],
  inGroup: boolean,
  prefix: string,
): CommandSuggestion[] {
  return bots
    .flatMap(({ username, commands }) =>
      (commands?.length ? commands : [START_COMMAND]).map(({ command, description }) => ({
        command: inGroup ? `/${command}@${username}` : `/${command}`,
        description,
      })),
    )
    .filter(({ command }) => command.toLowerCase().startsWith(prefix.toLowerCase()));
}

function readEntity(value: unknown): BotEntity[] {
  const { type, offset, length, url } = asRecord(value);
  const isSound = typeof type === "string" && isInteger(offset) && isInteger(length);
  return isSound && (url === undefined || typeof url === "string") ? [{ type, offset, length, url }] : [];
}

function readButton(value: unknown): BotButton[] {
  const fields = asRecord(value);
  const [text, callback_data, url] = [fields.text, fields.callback_data, fields.url].map(
    (field) => asText(field) || undefined,
  );
  return text && (callback_data || url) ? [{ text, callback_data, url }] : [];
}
