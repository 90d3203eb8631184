/*
 * Turns what a bot says, written as pieces of text, into the body and the "telegram" part of a
 * stored message, and reads keyboards and buttons back out of that part. The readers look at the
 * first part alone, so the writer has to put its data there.
 */
import type { BotComposerMarkup } from "../../../../client/records/botKeyboard.ts";
import type { StoredMessage } from "../../organisation.ts";

/** Plain, or under one entity. */
type Piece = string | [type: string, text: string, url?: string];

export type InlineButton = { text: string } & ({ callback_data: string } | { url: string });

export type ComposerMarkup = BotComposerMarkup["markup"] & { force_reply?: true; remove_keyboard?: true };

export interface BotSpeech {
  text: Piece[];
  buttons?: InlineButton[][];
  composer?: ComposerMarkup;
}

export function botMessage({ text, buttons, composer }: BotSpeech): Pick<StoredMessage, "body" | "parts"> {
  let body = "";
  const entities = [];
  for (const piece of text) {
    const [type, words, url] = typeof piece === "string" ? ["", piece] : piece;
    // The offset is the body's length before the words are added: ["bold", "Hi"] followed by "
    // you" gives the body "Hi you" and an entity at 0 of length 2, counted in UTF-16 units.
    if (type) entities.push({ type, offset: body.length, length: words.length, url });
    body += words;
  }
  const data = { entities, reply_markup: buttons && { inline_keyboard: buttons }, composer_markup: composer };
  return { body, parts: [{ type: "telegram", data }] };
}

export function composerMarkupOf(message: StoredMessage): ComposerMarkup | undefined {
  return message.parts?.[0]?.data?.composer_markup as ComposerMarkup | undefined;
}

/**
 * Keys that open a link never match, and a message without buttons offers nothing.
 */
export function offersCallback(message: StoredMessage, data: string): boolean {
  const markup = message.parts?.[0]?.data?.reply_markup as { inline_keyboard: InlineButton[][] } | undefined;
  return Boolean(markup?.inline_keyboard.flat().some((key) => "callback_data" in key && key.callback_data === data));
}
