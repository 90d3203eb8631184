import type { Attachment } from "../../records/message.ts";
import { cloneFileAsAttachmentMode } from "./attachedFiles.ts";
import { mediaUrl } from "./mediaUrl.ts";

/** A sent attachment as a file that can be sent again. A document comes back marked to go as a document. */
export async function fetchAttachmentAsFile(attachment: Attachment, token: string): Promise<File> {
  const { filename, mime_type } = attachment;
  const address = mediaUrl(attachment.url, token);
  if (!address) throw new Error("Не удалось получить ссылку на вложение");
  const response = await fetch(address);
  if (!response.ok) throw new Error(`Не удалось загрузить вложение: HTTP ${response.status}`);
  const bytes = await response.blob();
  const isPdf = mime_type.trim().toLowerCase() === "application/pdf" || /\.pdf\s*$/i.test(filename);
  if (isPdf && (await bytes.slice(0, 5).text()) !== "%PDF-") {
    throw new Error("Не удалось загрузить PDF: источник вернул не PDF-файл");
  }
  const file = new File([bytes], filename, { type: mime_type || "application/octet-stream" });
  return attachment.kind === "file" ? cloneFileAsAttachmentMode(file, true) : file;
}
