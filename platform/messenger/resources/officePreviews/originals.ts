import type { FileStore } from "../../fileStore.ts";
import { fileReply } from "../../http/fileReply.ts";
import { Refusal, type Reply } from "../../http/replies.ts";
import type { StoredAttachment } from "../../organisation.ts";
import { previewRecord } from "./previewRecord.ts";

/** The uploaded document itself: only for saving, and only after a warning unless it has passed the check. */
export function originalReply(files: FileStore, attachment: StoredAttachment, warned: boolean): Reply {
  const preview = previewRecord(attachment);
  if (!preview?.original_download_allowed) {
    throw new Refusal(409, "original_unavailable", "Исходный файл сейчас нельзя скачать.");
  }
  if (preview.original_download_requires_warning && !warned) {
    throw new Refusal(428, "original_warning_required", "Подтвердите скачивание непроверенного файла.");
  }
  return fileReply(files, { ...attachment, type: "application/octet-stream" }, "attachment");
}
