import { type Attachment, isSvg, type Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isMarkdownAttachment, isPdfAttachment, isSecureOfficeAttachment } from "../files/fileKinds.ts";
import { isMediaAttachment } from "../media/mediaSize.ts";
import { videoPlaybackSource } from "../media/videoPlaybackSource.ts";
import { attachmentViewer, type AttachmentViewerState, type ViewerMediaItem, type ViewerKind } from "./viewerState.ts";

/** All pictures and videos of a message, also those for which its album has no room. */
export function mediaViewerItems(message: Message, originLabel: string): ViewerMediaItem[] {
  return (message.attachments ?? [])
    .filter(isMediaAttachment)
    .map((attachment) => ({ attachment, originLabel, messageId: message.id }));
}

export function fileViewerState(item: ViewerMediaItem): AttachmentViewerState {
  return { kind: fileViewerKind(item.attachment), items: [item], index: 0 };
}

/** A video or a document that the server has prepared meanwhile is shown in the open viewer. */
export function refreshViewerItems(app: AppRuntime, attachments: readonly Attachment[]): void {
  const { viewer } = app.slice(attachmentViewer).get();
  if (!viewer) return;
  const items = viewer.items.map((item) => {
    const attachment = attachments.find(({ id }) => id === item.attachment.id) ?? item.attachment;
    return preparedState(attachment) === preparedState(item.attachment) ? item : { ...item, attachment };
  });
  if (items.some((item, index) => item !== viewer.items[index])) app.do.viewer.openViewer({ ...viewer, items });
}

function preparedState(attachment: Attachment): string {
  const { status, failure_code, revision, updated_at } = attachment.preview ?? {};
  return JSON.stringify([videoPlaybackSource(attachment), status, failure_code, revision, updated_at]);
}

function fileViewerKind(attachment: Attachment): ViewerKind {
  if (isPdfAttachment(attachment)) return "pdf";
  if (isSecureOfficeAttachment(attachment)) return "office";
  if (isSvg(attachment.mime_type)) return "media";
  return isMarkdownAttachment(attachment) ? "markdown" : "file";
}
