import type { TelegramImportJob } from "../../../../client/records/chatImport.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredFile, StoredMessage } from "../../organisation.ts";

export interface StoredImport {
  record: TelegramImportJob;
  ownerId: string;
  /** Until the import has ended. */
  archive?: StoredFile;
  /** What it has added, by chat, for a rollback. */
  messages: Map<string, StoredMessage[]>;
  createdChatIds: string[];
}

/** An imported message is known again by its place in the chat that it comes from. */
export type KnownMessages = Map<string, { message: StoredMessage; isRolledBack: boolean }>;

export function storedImports(messenger: Messenger): Map<string, StoredImport> {
  return messenger.keep("imports", () => new Map<string, StoredImport>());
}

/** What has been imported into this chat before. */
export function knownMessages(messenger: Messenger, conversationId: string): KnownMessages {
  const chats = messenger.keep("importedMessages", () => new Map<string, KnownMessages>());
  const known = chats.get(conversationId) ?? new Map();
  chats.set(conversationId, known);
  return known;
}

export function dropArchive(messenger: Messenger, job: StoredImport): void {
  if (job.archive) messenger.files.remove(job.archive);
  job.archive = undefined;
}
