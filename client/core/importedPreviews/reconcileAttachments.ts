import type { Attachment } from "../../records/message.ts";
import { attachmentIdIn, type VideoPreview } from "./videoPreviews.ts";

export interface PreviewKnowledge {
  /** Every preview that this message was ever seen with, and the id of its video. */
  knownPreviews: ReadonlyMap<string, string>;
  /** The previews of the copy that counts as the latest. */
  latest: ReadonlyMap<string, VideoPreview>;
  /** The newest list that came from the server, if one did. */
  server?: readonly Attachment[];
}

/** Brings the videos and previews of one copy in line with what is known. The same list when nothing changes. */
export function reconcileAttachments(
  attachments: Attachment[],
  { knownPreviews, latest, server }: PreviewKnowledge,
): Attachment[] {
  const videoIds = new Set(attachments.filter(({ kind }) => kind === "video").map(({ id }) => id));
  const onServer = new Map(server?.map((attachment) => [attachment.id, attachment]));
  const isPreview = (id: string) => videoIds.has(knownPreviews.get(id) ?? "");
  const previewIdsOf = (videoId: string) => [...knownPreviews.keys()].filter((id) => knownPreviews.get(id) === videoId);

  function stays({ id }: Attachment): boolean {
    if (!server) return !(isPreview(id) && latest.has(id));
    return onServer.has(id) || !(isPreview(id) || (videoIds.has(id) && previewIdsOf(id).length > 0));
  }

  function corrected(attachment: Attachment): Attachment {
    const serverForm = onServer.get(attachment.id);
    if (isPreview(attachment.id) && serverForm && JSON.stringify(serverForm) !== JSON.stringify(attachment)) {
      return serverForm;
    }
    const { thumbnail_url: address, ...withoutPreview } = attachment;
    for (const previewId of previewIdsOf(attachment.id)) {
      if (!latest.has(previewId) && !(server && attachmentIdIn(address) === previewId)) continue;
      const wanted = latest.get(previewId)?.address ?? serverForm?.thumbnail_url;
      if (wanted !== address) return wanted ? { ...attachment, thumbnail_url: wanted } : withoutPreview;
    }
    return attachment;
  }

  const result = attachments.filter(stays).map(corrected);
  let insertAt = 0;
  for (const attachment of server ?? []) {
    const index = result.findIndex(({ id }) => id === attachment.id);
    if (index >= 0) insertAt = index + 1;
    else if (isPreview(attachment.id) && onServer.has(knownPreviews.get(attachment.id) ?? "")) {
      result.splice(insertAt++, 0, attachment);
    }
  }
  const unchanged = result.length === attachments.length && result.every((kept, index) => kept === attachments[index]);
  return unchanged ? attachments : result;
}
