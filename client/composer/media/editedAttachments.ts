import { isImageFile } from "../../core/media/attachedFiles.ts";
import { fileEditKey, getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import type { Attachment } from "../../records/message.ts";
import { attachmentName } from "./attachmentName.ts";
import type { ComposerAttachmentItem } from "./AttachmentTray.tsx";

type AddressOf = (url: string) => string | undefined;

interface EditedMessage {
  /** As the message was sent; they give the order. */
  sent: readonly Attachment[];
  kept: readonly Attachment[];
  files: readonly File[];
}

export function localFileItem(file: File): ComposerAttachmentItem {
  const canEditImage = isImageFile(file) && replacedId(file) !== undefined;
  return { id: fileEditKey(file), name: attachmentName(file), sizeBytes: file.size, localFile: file, canEditImage };
}

/** An edited picture stands in the place of the one it replaces. A recording stays with the message, unseen. */
export function editedMessageItems({ sent, kept, files }: EditedMessage, addressOf: AddressOf) {
  const placeOf = (id: string | undefined) => {
    const index = sent.findIndex((attachment) => attachment.id === id);
    return index < 0 ? sent.length : index;
  };
  return [
    ...kept
      .filter(({ mime_type }) => !mime_type.startsWith("audio/"))
      .map((attachment) => ({ place: placeOf(attachment.id), item: keptItem(attachment, addressOf) })),
    ...files.map((file) => ({ place: placeOf(replacedId(file)), item: localFileItem(file) })),
  ]
    .sort((a, b) => a.place - b.place)
    .map(({ item }) => item);
}

function keptItem(attachment: Attachment, addressOf: AddressOf): ComposerAttachmentItem {
  const { id, kind, filename, mime_type, size_bytes, url, thumbnail_url } = attachment;
  const canEditImage = kind === "image" && mime_type.startsWith("image/");
  const previewUrl = canEditImage ? addressOf(thumbnail_url || url) : undefined;
  return { id: `existing:${id}`, name: filename, sizeBytes: size_bytes, canEditImage, previewUrl };
}

function replacedId(file: File): string | undefined {
  return getFileEditMeta(file)?.replacesAttachmentId;
}
