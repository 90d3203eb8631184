import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { Attachment } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { watchSessionEnd } from "../../session/record/sessionStore.ts";
import { decodeFileName } from "../contentTexts.ts";
import { isSecureOfficeAttachment } from "../files/fileKinds.ts";
import { acceptedToken } from "../media/acceptedToken.ts";
import { originalOffer } from "../office/original/originalOfferRules.ts";
import { downloadUrl } from "./downloads.ts";

/** The attachments that are on their way to the disk. */
export const runningDownloads = defineSlice("runningDownloads", "account", () => ({ ids: [] as readonly string[] }));

export const DOWNLOAD_FAILED_TEXT = "Не удалось скачать файл.";

/** A document that has not passed the server's check is saved only from its viewer, after a warning. */
export function isDownloadable(attachment: Attachment): boolean {
  const isCleared = !isSecureOfficeAttachment(attachment) || originalOffer(attachment.preview)?.warns === false;
  return Boolean(attachment.url) && isCleared;
}

/**
 * Saves them side by side, and tells whether all could be saved. What the end of the login stops is no failure, and
 * neither is what is being saved already.
 */
export async function downloadMessageAttachments(
  app: AppRuntime,
  attachments: readonly Attachment[],
  heldToken: string,
): Promise<boolean> {
  const running = app.slice(runningDownloads);
  const files = attachments.filter((one) => isDownloadable(one) && !running.get().ids.includes(one.id));
  running.set(({ ids }) => ({ ids: [...ids, ...files.map(({ id }) => id)] }));
  const login = new AbortController();
  const stopWatching = watchSessionEnd(heldToken, () => login.abort());
  const token = await acceptedToken(heldToken);
  const outcomes = await Promise.allSettled(
    files.map(({ id, url, filename }, index) => {
      const fileName = decodeFileName(filename) || `attachment-${index + 1}`;
      return downloadUrl(mediaUrl(url, token) ?? url, fileName, login.signal).finally(() =>
        running.set(({ ids }) => ({ ids: ids.filter((other) => other !== id) })),
      );
    }),
  );
  stopWatching();
  const failures = outcomes.flatMap((outcome): unknown[] => (outcome.status === "rejected" ? [outcome.reason] : []));
  if (failures.length > 0) console.warn("Failed to download message attachments", failures);
  return login.signal.aborted || failures.length === 0;
}
