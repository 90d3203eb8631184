import {
  DOWNLOAD_FAILED_TEXT,
  downloadMessageAttachments,
  isDownloadable,
} from "../../../content/downloads/downloadMessageAttachments.ts";
import { DownloadGlyph } from "../../../look/icons/glyphs.ts";
import type { MessageCommand } from "../messageFacts.ts";

export const download: MessageCommand = {
  icon: DownloadGlyph,
  label: ({ message }) =>
    message?.attachments?.filter(isDownloadable).length === 1 ? "Скачать вложение" : "Скачать вложения",
  isOffered: ({ message }) => Boolean(message?.attachments?.some(isDownloadable)),
  async run(app, { message, assetToken }) {
    if (!(await downloadMessageAttachments(app, message?.attachments ?? [], assetToken))) {
      app.do.status.setErrorText(`${DOWNLOAD_FAILED_TEXT} Проверьте соединение и попробуйте снова.`);
    }
  },
};
