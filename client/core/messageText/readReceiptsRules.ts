import { isUnsentMessage, type Message } from "../../records/message.ts";
import { readPositionNs } from "../reading/readPosition.ts";

export interface ReadReceipt {
  conversation_id?: string;
  reader_user_id: string;
  read_at: string;
}

/** How far the others have read one conversation of an account. */
export interface StoredReads {
  account: string;
  reads: Record<string, { read_at: string; group: boolean }>;
}

/** Gives the same object when the receipt changes nothing. */
export function applyReadReceipt(message: Message, ownUserId: string, receipt: ReadReceipt, isGroup: boolean): Message {
  if (isUnsentMessage(message)) return message;
  if (isGroup) return applyGroupReadReceipt(message, ownUserId, receipt);
  if (message.delivery_status === "read" || !covers(receipt, message, ownUserId)) return message;
  return { ...message, delivery_status: "read" };
}

/** In a group a message counts as read once all its recipients have read it. */
export function applyGroupReadReceipt(message: Message, ownUserId: string, receipt: ReadReceipt): Message {
  const reader = receipt.reader_user_id;
  const recipientIds = message.read_recipient_user_ids;
  if (!recipientIds?.includes(reader) || message.read_by_user_ids?.includes(reader)) return message;
  if (!covers(receipt, message, ownUserId)) return message;

  const readers = [...new Set(message.read_by_user_ids).add(reader)];
  const recipients = message.read_recipient_count ?? recipientIds.length;
  const readByAll = recipients > 0 && readers.length >= recipients;
  return {
    ...message,
    read_by_user_ids: readers,
    read_by_count: readers.length,
    read_recipient_count: recipients,
    read_by_all: readByAll,
    delivery_status: readByAll ? "read" : "sent",
  };
}

export function applyReadReceipts(message: Message, { account, reads }: StoredReads): Message {
  return Object.entries(reads).reduce(
    (held, [reader_user_id, { read_at, group }]) => applyReadReceipt(held, account, { reader_user_id, read_at }, group),
    message,
  );
}

function covers(receipt: ReadReceipt, message: Message, ownUserId: string): boolean {
  if (message.sender_id !== ownUserId || receipt.reader_user_id === ownUserId) return false;
  try {
    // Times have from none to nine fraction digits, and as texts "…:00Z" would come after "…:00.5Z".
    return readPositionNs(message.created_at) <= readPositionNs(receipt.read_at);
  } catch {
    return message.created_at <= receipt.read_at;
  }
}
