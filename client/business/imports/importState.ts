import type { ImportAuthorMapping, ImportTopicMapping, TelegramImportJob } from "../../records/chatImport.ts";
import { defineSlice } from "../../runtime/slice.ts";

export type ImportTarget =
  | { readonly kind: "conversation"; readonly conversationId: string }
  | { readonly kind: "forum"; readonly spaceId: string; readonly folderId: string };

export interface Candidate {
  readonly id: string;
  readonly label: string;
}

export interface TelegramImportDialogState {
  readonly target: ImportTarget;
  readonly fileName: string;
  readonly fileSize: number;
  /** Null until the archive has been uploaded and analysed. */
  readonly job: TelegramImportJob | null;
  /** The user's choices so far. */
  readonly authors: readonly ImportAuthorMapping[];
  readonly topics: readonly ImportTopicMapping[];
  /** The people of the target, whom authors can be. */
  readonly people: readonly Candidate[];
  readonly busy: boolean;
  readonly error: string;
}

export interface RollbackDialogState {
  readonly conversationId: string;
  readonly jobs: readonly TelegramImportJob[];
  readonly busyJobId: string;
  readonly error: string;
}

export const chatImports = defineSlice("chatImports", "account", () => ({
  staged: null as TelegramImportDialogState | null,
  rollback: null as RollbackDialogState | null,
}));
