import { fileReply } from "../../http/fileReply.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { originalReply } from "../officePreviews/originals.ts";
import { prepareVideos } from "./playback.ts";
import { SAMPLE_GIF, sampleGif } from "./sampleMedia.ts";
import { attachmentNotFound, hasThumbnail, visibleAttachment } from "./storedAttachment.ts";
import { createThumbnails } from "./thumbnails.ts";
import { transcription } from "./transcription.ts";

/** The files of messages, and what the server makes of them. */
export function attachments(messenger: Messenger): void {
  const { organisation, files } = messenger;
  const thumbnailOf = createThumbnails(messenger);
  const asked = ({ user, param }: SignedRequest) =>
    visibleAttachment(organisation, user.id, param("attachment")).attachment;

  messenger.route("GET /v1/attachments/:attachment", (request) => {
    const attachment = asked(request);
    if (attachment.preview) return originalReply(files, attachment, false);
    return fileReply(files, attachment, request.query.get("download") === "1" ? "attachment" : "inline");
  });

  messenger.route("GET /v1/attachments/:attachment/thumbnail", async (request) => {
    const attachment = asked(request);
    if (!hasThumbnail(attachment)) throw attachmentNotFound();
    return fileReply(files, await thumbnailOf(attachment));
  });

  messenger.route("GET /v1/attachments/:attachment/playback", (request) => {
    const attachment = asked(request);
    if (attachment.playback !== "ready") throw attachmentNotFound();
    return fileReply(files, attachment);
  });

  // Anyone may read the catalogue.
  messenger.publicRoute(`GET ${SAMPLE_GIF.url}`, () => fileReply(files, sampleGif()));

  prepareVideos(messenger);
  transcription(messenger);
}
