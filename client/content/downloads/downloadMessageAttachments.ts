import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { Attachment } from "../../records/message.ts";
import { watchSessionEnd } from "../../session/record/sessionStore.ts";
import { decodeFileName } from "../contentTexts.ts";
import { isSecureOfficeAttachment } from "../files/fileKinds.ts";
import { acceptedToken } from "../media/acceptedToken.ts";
import { originalOffer } from "../office/original/originalOfferRules.ts";
import { downloadUrl } from "./downloads.ts";

export const DOWNLOAD_FAILED_TEXT = "Не удалось скачать файл.";

/** A document that has not passed the server's check is saved only from its viewer, after a warning. */
export function isDownloadable(attachment: Attachment): boolean {
  const isCleared = !isSecureOfficeAttachment(attachment) || originalOffer(attachment.preview)?.warns === false;
  return Boolean(attachment.url) && isCleared;
}

/** Saves them side by side, and tells whether all could be saved. What the end of the login stops is no failure. */
export async function downloadMessageAttachments(
  attachments: readonly Attachment[],
  heldToken: string,
): Promise<boolean> {
  const login = new AbortController();
  const stopWatching = watchSessionEnd(heldToken, () => login.abort());
  const token = await acceptedToken(heldToken);
  const outcomes = await Promise.allSettled(
    attachments
      .filter(isDownloadable)
      .map(({ url, filename }, index) =>
        downloadUrl(mediaUrl(url, token) ?? url, decodeFileName(filename) || `attachment-${index + 1}`, login.signal),
      ),
  );
  stopWatching();
  const failures = outcomes.flatMap((outcome): unknown[] => (outcome.status === "rejected" ? [outcome.reason] : []));
  if (failures.length > 0) console.warn("Failed to download message attachments", failures);
  return login.signal.aborted || failures.length === 0;
}
