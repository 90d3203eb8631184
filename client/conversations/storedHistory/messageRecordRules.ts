import { jsonByteSize } from "../../records/byteSize.ts";
import type { Attachment, Message } from "../../records/message.ts";
import { mergeMessageSnapshot } from "../messages/messageMerge.ts";

/**
 * What is stored of one message. Whatever is told of a message has a revision, and the newest word wins, also over a
 * page that was asked for earlier and comes later.
 */
export interface MessageRecord {
  /** The account, the conversation and the message. */
  readonly key: string;
  readonly account: string;
  readonly scope: string;
  readonly order: readonly [scope: string, createdAt: string, id: string];
  /** Null for a message that was deleted, and for one of which only a change is known. */
  readonly message: Message | null;
  /** Of the last whole copy, or of the deletion; 0 when there was neither. */
  readonly revision: number;
  /** Of each field that has changed since then. */
  readonly fields: Readonly<Record<string, number>>;
  /** By attachment. They may be known before the message is. */
  readonly attachmentPatches: Readonly<Record<string, Partial<Attachment>>>;
  readonly attachmentFields: Readonly<Record<string, number>>;
  readonly bytes: number;
}

/** One thing that has happened to a message. */
export type MessageNews = {
  readonly id: string;
  readonly revision: number;
} & (
  | { readonly copy: Message; readonly existingOnly?: boolean; readonly follows?: string | null }
  | { readonly deleted: true }
  | { readonly fields: Partial<Message> }
  | { readonly attachmentId: string; readonly patch: Partial<Attachment> }
);

export function tupleKey(...parts: string[]): string {
  return JSON.stringify(parts);
}

export function blankRecord(account: string, conversationId: string, id: string): MessageRecord {
  const scope = tupleKey(account, conversationId);
  return {
    key: tupleKey(account, conversationId, id),
    account,
    scope,
    order: [scope, "", id],
    message: null,
    revision: 0,
    fields: {},
    attachmentPatches: {},
    attachmentFields: {},
    bytes: 0,
  };
}

/** The server's own copy, from a page. What has changed since the page was asked for stays. */
export function withPageCopy(held: MessageRecord, copy: Message | null, revision: number): MessageRecord {
  if (revision <= held.revision) return held;
  const fields = since(held.fields, revision);
  const attachmentFields = since(held.attachmentFields, revision);
  const changed = Object.fromEntries(Object.keys(fields).map((name) => [name, held.message?.[name as keyof Message]]));
  const next = { ...held, revision, fields, attachmentFields, ...patchesOf(held, attachmentFields) };
  return placed(next, copy && { ...copy, ...changed });
}

/** The same record when it knows better already. */
export function withNews(held: MessageRecord, news: MessageNews): MessageRecord {
  const { revision } = news;
  if (revision <= held.revision) return held;
  if ("deleted" in news) return withPageCopy({ ...held, fields: {}, attachmentFields: {} }, null, revision);
  // Only a page of the server's brings a deleted message back.
  if (held.revision > 0 && !held.message) return held;
  if ("copy" in news) {
    if (!held.message && news.existingOnly) return held;
    return withPageCopy(held, mergeMessageSnapshot(held.message ?? undefined, news.copy), revision);
  }
  if ("attachmentId" in news) {
    const { attachmentId, patch } = news;
    const patches = {
      ...held.attachmentPatches,
      [attachmentId]: { ...held.attachmentPatches[attachmentId], ...patch },
    };
    const revisions = Object.keys(patch).map((name) => [tupleKey(attachmentId, name), revision]);
    const attachmentFields = { ...held.attachmentFields, ...Object.fromEntries(revisions) };
    return placed({ ...held, attachmentPatches: patches, attachmentFields }, held.message);
  }
  if (!held.message) return held;
  const revisions = Object.fromEntries(Object.keys(news.fields).map((name) => [name, revision]));
  return placed({ ...held, fields: { ...held.fields, ...revisions } }, { ...held.message, ...news.fields });
}

/** Its size in the database, roughly. */
export function storedRecordBytes({ message, order: [, , id], attachmentPatches }: MessageRecord): number {
  return jsonByteSize(message) + jsonByteSize(attachmentPatches) + 512 + 2 * id.length;
}

function placed(record: MessageRecord, copy: Message | null): MessageRecord {
  const { attachmentPatches, order } = record;
  const attachments = copy?.attachments?.map((file) => ({ ...file, ...attachmentPatches[file.id] }));
  const message = copy && (attachments ? { ...copy, attachments } : copy);
  const next = { ...record, message, order: message ? ([order[0], message.created_at, order[2]] as const) : order };
  return { ...next, bytes: storedRecordBytes(next) };
}

function since(revisions: Readonly<Record<string, number>>, revision: number): Record<string, number> {
  return Object.fromEntries(Object.entries(revisions).filter(([, changed]) => changed > revision));
}

/** The patches of which the fields are still newer than the message's copy. */
function patchesOf(held: MessageRecord, attachmentFields: Readonly<Record<string, number>>) {
  const attachmentPatches: Record<string, Partial<Attachment>> = {};
  for (const [id, patch] of Object.entries(held.attachmentPatches)) {
    const kept = Object.entries(patch).filter(([name]) => tupleKey(id, name) in attachmentFields);
    if (kept.length > 0) attachmentPatches[id] = Object.fromEntries(kept);
  }
  return { attachmentPatches };
}
