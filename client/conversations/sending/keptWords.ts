import { asList, asRecord, asText } from "../../../shared/untrusted.ts";
import { changeStoredText } from "../../core/storage/StoredText.ts";
import { readStoredJson, storedKeys, typedKey } from "../../core/storage/webStorage.ts";
import { pollAsText } from "../messages/optimisticMessages.ts";
import { pollDraftKey } from "./pollDraftKey.ts";

/** Typed for a chat, but not in its field. It lies on the device alone. */
export interface KeptWords {
  readonly key: string;
  readonly conversationId: string;
  readonly text: string;
}

type Words = (kept: Record<string, unknown>) => unknown[];

const OF_POLL: Words = ({ draft }) => {
  const { question, options, explanation } = asRecord(draft);
  const poll = { question: asText(question), options: asList(options).map(asText).filter(Boolean) };
  return [(poll.question.trim() || poll.options.length > 0) && pollAsText(poll), explanation];
};

const OF_OTHERS: Record<string, Words> = {
  "memo:": ({ text, base }) => [addedTo(asRecord(base).markdown, text)],
  "post:": ({ result, source }) => [result || source],
  "event:": ({ notes, notesBase, notesAside, instructions, recipientsText }) => [
    addedTo(notesBase, notes),
    addedTo(notesBase, notesAside),
    instructions,
    recipientsText,
  ],
  // A meeting that is planned in the chat.
  "form:chatPlan:": ({ typed }) => [asRecord(typed).title, asRecord(typed).description],
};

/** A form that was merely looked at holds none. */
export function keptPolls(userId: string): KeptWords[] {
  return read(pollDraftKey(userId), OF_POLL);
}

export function allKeptWords(userId: string): KeptWords[] {
  const others = Object.entries(OF_OTHERS).flatMap(([kind, words]) => read(typedKey(userId, kind), words));
  return [...keptPolls(userId), ...others];
}

/** Since when they have been without their chat: from the first call on, until their owner writes them again. */
export function lostSince({ key }: KeptWords): string {
  const kept = asRecord(readStoredJson(key));
  const lostAt = asText(kept.lostAt) || new Date().toISOString();
  if (!kept.lostAt) changeStoredText(key, JSON.stringify({ ...kept, lostAt }));
  return lostAt;
}

function read(prefix: string, words: Words): KeptWords[] {
  return storedKeys(prefix).flatMap((key) => {
    const parts = words(asRecord(readStoredJson(key))).map((part) => asText(part).trim());
    const text = parts.filter(Boolean).join("\n\n");
    return text ? { key, conversationId: key.slice(prefix.length).replace(/:.*/, ""), text } : [];
  });
}

/** The lines that are new: the others are still with those who have the chat. */
function addedTo(base: unknown, text: unknown): string {
  const known = new Set(asText(base).split("\n"));
  const added = asText(text)
    .split("\n")
    .filter((line) => !line.trim() || !known.has(line));
  return added.join("\n").replace(/\n{3,}/g, "\n\n");
}
