import { isRecord } from "../../../shared/untrusted.ts";
import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import {
  restoreMediaEditMetadata,
  serializeMediaEditMetadata,
  type StoredEditMeta,
} from "../../core/media/storedEditMeta.ts";

/** An attached file as the device keeps it. */
export interface DraftAttachmentRecord {
  name: string;
  mimeType: string;
  size: number;
  lastModified: number;
  blob: Blob;
  media?: StoredEditMeta;
}

export function recordsOfFiles(files: readonly File[]): DraftAttachmentRecord[] {
  return files.map((file) => {
    const { name, type, size, lastModified } = file;
    return { name, mimeType: type, size, lastModified, blob: file, media: serializeMediaEditMetadata(file) };
  });
}

/** Damaged records are left out. */
export function filesOfRecords(records: unknown): File[] {
  return (Array.isArray(records) ? records : [])
    .filter(isAttachmentRecord)
    .map(({ blob, name, mimeType, lastModified, media }) =>
      restoreMediaEditMetadata(new File([blob], name, { type: mimeType || blob.type, lastModified }), media),
    );
}

/** The attachments of a sent message in whose place these files come. */
export function replacedIds(files: readonly File[]): string[] {
  return files.flatMap((file) => getFileEditMeta(file)?.replacesAttachmentId ?? []);
}

function isAttachmentRecord(value: unknown): value is DraftAttachmentRecord {
  if (!isRecord(value) || !(value.blob instanceof Blob) || value.blob.size !== value.size) return false;
  return typeof value.name === "string" && value.name.trim() !== "" && Number.isFinite(value.lastModified);
}
