import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { Attachment } from "../../records/message.ts";
import { decodeFileName } from "../contentTexts.ts";
import { downloadUrl } from "./downloads.ts";

export const DOWNLOAD_FAILED_TEXT = "Не удалось скачать файл.";

/** Saves them side by side, and tells whether all could be saved. */
export async function downloadAttachments(attachments: readonly Attachment[], token: string): Promise<boolean> {
  const outcomes = await Promise.allSettled(
    attachments
      .filter(({ url }) => url)
      .map(({ url, filename }, index) =>
        downloadUrl(mediaUrl(url, token) ?? url, decodeFileName(filename) || `attachment-${index + 1}`),
      ),
  );
  const failures = outcomes.flatMap((outcome): unknown[] => (outcome.status === "rejected" ? [outcome.reason] : []));
  if (failures.length > 0) console.warn("Failed to download message attachments", failures);
  return failures.length === 0;
}
