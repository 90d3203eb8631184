import type { ImageEditJob } from "../../records/imageEdit.ts";
import { newClientRequestId } from "../requests/clientRequestId.ts";
import type { Size } from "./editGeometry.ts";
import { defaultEditRecipe, type ImageEditHistory, type ImageEditRecipe } from "./editRecipe.ts";

/** An AI job on a photo that has been neither applied nor discarded. */
export interface PendingImageEdit {
  version: 1;
  requestId: string;
  accountId: string;
  conversationId: string;
  /** The photo's `fileEditKey`. */
  attachmentId: string;
  /** The photo's `editStateKey` when the job started. */
  sourceRevision: string;
  billingSpaceId: string;
  messageId?: string;
  prompt: string;
  jobId?: string;
  job?: ImageEditJob;
}

/** Travels with an attached file. Neither is ever changed in place: an edit makes a new file with a new record. */
export interface FileEditMeta {
  version: 1;
  /** The same for all copies of one attachment. */
  id: string;
  /** The file as it was picked. */
  original: File;
  recipe: ImageEditRecipe;
  /** The original goes as a document, whatever was edited. */
  asFile: boolean;
  /** The file already is the edited picture. Its size gives the bubble the right shape before it has loaded. */
  prepared?: boolean | Size;
  history?: ImageEditHistory;
  /** AI results that a state of the history stands on, by job id. */
  sources?: Record<string, File>;
  pendingAI?: PendingImageEdit;
  /** The attachment of a sent message whose place this file takes. */
  replacesAttachmentId?: string;
}

// Weak, so that a file dropped from the composer frees its original and its AI results.
const records = new WeakMap<File, FileEditMeta>();

export const newMediaId = newClientRequestId;

export function getFileEditMeta(file: File): FileEditMeta | undefined {
  return records.get(file);
}

export function setFileEditMeta(file: File, meta: FileEditMeta): File {
  records.set(file, meta);
  return file;
}

/** The file's record, which is made now if it has none. */
export function editMetaOf(file: File): FileEditMeta {
  const meta = records.get(file) ?? {
    version: 1,
    id: newMediaId(),
    original: file,
    recipe: defaultEditRecipe,
    asFile: false,
  };
  records.set(file, meta);
  return meta;
}

export function ensureFileEditMeta(file: File): File {
  return setFileEditMeta(file, editMetaOf(file));
}

/** Another file object over the same bytes, without a record. */
export function copyOfFile(file: File): File {
  return new File([file], file.name, { type: file.type, lastModified: file.lastModified });
}

/** Finds one attachment again among its copies. */
export function fileEditKey(file: File): string {
  return records.get(file)?.id ?? `local:${file.name}:${file.size}:${file.lastModified}`;
}
