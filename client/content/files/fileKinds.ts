import type { Attachment } from "../../records/message.ts";

export function isPdfAttachment({ mime_type, filename }: Attachment): boolean {
  return mime_type === "application/pdf" || /\.pdf$/i.test(filename);
}

/** A document that the server has turned, or is turning, into harmless pictures and text. */
export function isSecureOfficeAttachment({ preview }: Attachment): boolean {
  return preview?.security_mode === "server_cdr" && ["docx", "xlsx", "pptx"].includes(preview.kind ?? "");
}

export function isMarkdownAttachment({ mime_type, filename }: Attachment): boolean {
  return mime_type === "text/markdown" || /\.(md|markdown)$/i.test(filename);
}

export function attachmentKindLabel(attachment: Attachment): string {
  if (isPdfAttachment(attachment)) return "PDF";
  if (isMarkdownAttachment(attachment)) return "Markdown";
  if (/\.docx?$/i.test(attachment.filename)) return "Документ";
  return /\.xlsx?$/i.test(attachment.filename) ? "Таблица" : "Файл";
}
