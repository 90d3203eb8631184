import { type IDBPDatabase, openDB } from "idb";
import type { ImageEditOperation } from "./imageJobRules.ts";

/** What a job is for. Each has at most one operation. */
export interface JobPlace {
  readonly accountId: string;
  readonly conversationId: string;
  /** Only for a photo of a message that is being edited. */
  readonly messageId?: string;
  readonly attachmentId: string;
}

/** A chat, or one of its drafts. A cover is in none: a message that is sent before its post must not cost it. */
export interface JobOwner {
  readonly conversationId: string;
  /** Of the message that the draft edits; empty for the chat's own draft. */
  readonly messageId?: string;
}

interface StoredPicture {
  bytes: ArrayBuffer;
  name: string;
  type: string;
}

type StoredOperation = Omit<ImageEditOperation, "before" | "result"> & {
  before?: StoredPicture;
  result?: StoredPicture;
};

/** In the place of a photo's key. */
export const POST_COVER_ID = "composer-post";

const STORE = "operations";

export function imageEditOperationKey({ accountId, conversationId, messageId = "", attachmentId }: JobPlace): string {
  return JSON.stringify([accountId, conversationId, messageId, attachmentId]);
}

export async function readImageEditOperation(key: string): Promise<ImageEditOperation | undefined> {
  return operationOf(await withDatabase((database) => database.get(STORE, key)));
}

/**
 * Stores the operation, or deletes the key, if `mayReplace` agrees to the request that is stored there now. Looking and
 * writing are one transaction, so of two windows only one gets its way. Gives what the key holds afterwards.
 */
export async function writeImageEditOperation(
  key: string,
  operation: ImageEditOperation | undefined,
  mayReplace: (storedRequestId: string | undefined) => boolean,
): Promise<ImageEditOperation | undefined> {
  const record = operation && {
    ...operation,
    before: await storedPicture(operation.before),
    result: await storedPicture(operation.result),
  };
  return withDatabase(async (database) => {
    const { store, done } = database.transaction(STORE, "readwrite");
    async function replace() {
      const stored: StoredOperation | undefined = await store.get(key);
      if (!mayReplace(stored?.pending.requestId)) return operationOf(stored);
      await (record ? store.put(record, key) : store.delete(key));
      return operation;
    }
    return (await Promise.all([replace(), done]))[0];
  });
}

/** Without one, all of an account. */
export function clearImageEditOperations(accountId: string, owner?: JobOwner) {
  return withDatabase(async (database) => {
    const keys = (await database.getAllKeys(STORE)).filter((key) => {
      const [account, conversation, message, attachment] = JSON.parse(String(key)) as string[];
      if (account !== accountId || !owner) return account === accountId;
      const isOfDraft = message === owner.messageId && attachment !== POST_COVER_ID;
      return conversation === owner.conversationId && (owner.messageId === undefined || isOfDraft);
    });
    await Promise.all(keys.map((key) => database.delete(STORE, key)));
  });
}

async function withDatabase<Result>(work: (database: IDBPDatabase) => Promise<Result>): Promise<Result> {
  const database = await openDB("velmo-image-edit-operations", 1, {
    upgrade: (created) => void created.createObjectStore(STORE),
  });
  try {
    return await work(database);
  } finally {
    database.close();
  }
}

async function storedPicture(file: File | undefined): Promise<StoredPicture | undefined> {
  return file && { bytes: await file.arrayBuffer(), name: file.name, type: file.type };
}

function operationOf(stored: StoredOperation | undefined): ImageEditOperation | undefined {
  const fileOf = (picture?: StoredPicture) =>
    picture && new File([picture.bytes], picture.name, { type: picture.type });
  return stored && { ...stored, before: fileOf(stored.before), result: fileOf(stored.result) };
}
