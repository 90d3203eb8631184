/*
 * Works out what an export archive would change in the chats, without touching any chat. The
 * messages are read in export order, and each is matched by its key against what the target chat
 * already holds, then added, restored, given its missing media, or merely counted. Counts go
 * straight into the job's record while reading goes on, so they move before anything is delivered.
 * Files are copied into the store along the way and are removed again if reading fails. The caller
 * applies the result in a separate step.
 */
import { randomUUID } from "node:crypto";
import { setImmediate as breathe } from "node:timers/promises";
import type { ImportTopicMapping, TelegramImportCounts } from "../../../../client/records/chatImport.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredAttachment, StoredMessage } from "../../organisation.ts";
import { openExportArchive, type ExportArchive } from "./exportArchive.ts";
import type { ExportedMessage } from "./exportedChat.ts";
import { importMedia } from "./importedMedia.ts";
import { knownMessages, type StoredImport } from "./storedImport.ts";

/**
 * Counted in UTF-16 units, as slice does; the rest of a longer text is dropped.
 */
const LONGEST_BODY = 65_000;
const BREATH_EVERY = 500;

/** What an import adds to one chat, which may still have to be made. */
export interface Delivery {
  /** Null for the one chat of a plain import. */
  topic: ImportTopicMapping | null;
  /**
   * Fixed before a new chat exists, because its messages have to carry it already.
   */
  conversationId: string;
  added: { key: string; message: StoredMessage }[];
  restored: { key: string; message: StoredMessage }[];
  /** Media that an earlier import had to leave out. */
  backfilled: { message: StoredMessage; attachment: StoredAttachment }[];
}

/** All that an import will change, with the names of senders who have no account here, by their new ids. */
export interface PreparedImport {
  deliveries: Delivery[];
  /**
   * Senders known from an earlier import are listed again, and the last name met for an id wins.
   */
  shadows: Map<string, string>;
}

/** Reads everything before anything shows. If it fails, its files go again, and no chat has changed. */
export async function prepareImport(messenger: Messenger, job: StoredImport): Promise<PreparedImport> {
  if (!job.archive) throw new Error("The archive of this import is gone");
  const archive = await openExportArchive(messenger.files.pathOf(job.archive), job.archive.size);
  // Handed in rather than returned, so that the catch below still sees the files copied before a
  // failure.
  const stored: StoredAttachment[] = [];
  try {
    // The await is needed: with a bare promise the finally would close the archive while it is
    // still being read, and the catch would miss the failure.
    return await readMessages(messenger, job, archive, stored);
  } catch (error) {
    for (const file of stored) messenger.files.remove(file);
    throw error;
  } finally {
    archive.close();
  }
}

async function readMessages(
  messenger: Messenger,
  { record }: StoredImport,
  archive: ExportArchive,
  stored: StoredAttachment[],
): Promise<PreparedImport> {
  const { counts } = record;
  const { chat } = archive;
  const deliveries = new Map<string, Delivery>();
  const shadows = new Map<string, string>();
  const newIds = new Map<string, string>();

  // In a plain import every message shares the key "", in a forum each topic has its own delivery,
  // made when its first message is met.
  function deliveryOf({ topicId }: ExportedMessage): Delivery {
    const isForum = record.mode === "forum";
    const topic = isForum ? record.topics?.find(({ provider_thread_id: id }) => id === topicId) : undefined;
    const held = deliveries.get(isForum ? topicId : "");
    if (held) return held;
    // An unchosen target may be an empty string, so this has to be || and not ??.
    const conversationId = (isForum ? topic?.target_conversation_id : record.target_conversation_id) || randomUUID();
    const delivery = { topic: topic ?? null, conversationId, added: [], restored: [], backfilled: [] };
    deliveries.set(isForum ? topicId : "", delivery);
    return delivery;
  }

  function senderOf({ authorId, authorName }: ExportedMessage): string {
    const mapped = record.authors?.find(({ provider_user_id: id }) => id === authorId)?.mapped_user_id;
    if (mapped) return mapped;
    const senders = shadowSenders(messenger);
    const key = `${chat.id}/${authorId}`;
    // The shared map is written at once, so the id stays reserved even if this import fails later.
    const id = senders.get(key) ?? randomUUID();
    senders.set(key, id);
    shadows.set(id, authorName);
    return id;
  }

  for (const [index, exported] of chat.messages.entries()) {
    if (index % BREATH_EVERY === 0) await breathe();
    // On shutdown this throws, and the cleanup of copied files runs as for any other failure.
    messenger.closing.throwIfAborted();
    const delivery = deliveryOf(exported);
    const key = messageKey(chat.id, exported);
    const known = knownMessages(messenger, delivery.conversationId).get(key);
    // Known messages are noted too, so that a new reply to an old message finds its original.
    if (known) newIds.set(exported.id, known.message.id);
    // Only a known, living message without attachments gets past this point, to have its media
    // looked for once more. A message rolled back earlier is brought back as it was stored.
    if (known && (known.isRolledBack || known.message.deleted || known.message.attachments.length > 0)) {
      if (known.isRolledBack) delivery.restored.push({ key, message: known.message });
      counts[known.isRolledBack ? "restored_messages" : "duplicate_messages"] += 1;
      continue;
    }
    const attachment = await importMedia(messenger.files, archive, exported);
    if (attachment) stored.push(attachment);
    if (known) {
      if (attachment) delivery.backfilled.push({ message: known.message, attachment });
      counts[attachment ? "backfilled_media" : "duplicate_messages"] += 1;
      continue;
    }
    const text = exported.text.slice(0, LONGEST_BODY);
    // A message with no text whose file is named but absent from the archive gets the notice; one
    // with neither text nor file path ends up without a body and is skipped.
    const body = text || (attachment ? "" : exported.filePath && "Вложение не вошло в экспорт");
    if (!body && !attachment) {
      counts.skipped_messages += 1;
      continue;
    }
    const message: StoredMessage = {
      id: randomUUID(),
      conversationId: delivery.conversationId,
      senderId: senderOf(exported),
      createdAt: exported.time,
      body: body ?? "",
      mentions: [],
      attachments: attachment ? [attachment] : [],
      reactions: [],
      replyToId: newIds.get(exported.replyToId ?? ""),
      voiceDurationMs: attachment && exported.voiceSeconds ? exported.voiceSeconds * 1000 : undefined,
      importedFrom: "telegram",
    };
    // Set only now, so a reply whose original comes later in the export gets no replyToId.
    newIds.set(exported.id, message.id);
    delivery.added.push({ key, message });
    counts.imported_messages += 1;
  }
  return { deliveries: [...deliveries.values()], shadows };
}

/** The same author is the same sender in a later import. */
function shadowSenders(messenger: Messenger): Map<string, string> {
  return messenger.keep("importedSenders", () => new Map<string, string>());
}

/**
 * Message ids repeat between chats, hence the prefix: message 3 of chat 7001 gives "7001/3". The
 * preview builds the same key to find duplicates.
 */
export function messageKey(chatId: string, { id }: ExportedMessage): string {
  return `${chatId}/${id}`;
}

/**
 * Spread into a new object for each job, since counts are raised in place.
 */
export const NO_COUNTS: TelegramImportCounts = {
  chats: 0,
  topics: 0,
  authors: 0,
  messages: 0,
  media: 0,
  imported_messages: 0,
  duplicate_messages: 0,
  restored_messages: 0,
  backfilled_media: 0,
  skipped_messages: 0,
  failed_messages: 0,
  rolled_back_messages: 0,
  rolled_back_media: 0,
};
