import type { Glyph } from "../../../look/icons/glyph.tsx";
import { DocumentGlyph, ImageGlyph, VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import type { ComposerCommand } from "../composerFacts.ts";
import { type AttachmentPickerKind, openAttachmentPicker } from "../files/openAttachmentPicker.ts";

export const pickImages = picker("image", "Изображение", ImageGlyph);
export const pickVideos = picker("video", "Видео", VideoCameraGlyph);
export const pickAnyFiles = picker("file", "Файл", DocumentGlyph);

function picker(kind: AttachmentPickerKind, label: string, icon: Glyph): ComposerCommand {
  return {
    icon,
    label: () => label,
    isOffered: () => true,
    run: (app, { conversationId }) => openAttachmentPicker(app, kind, conversationId),
  };
}
