/*
 * Counts media, files and links afresh on each request by walking the messages read through the
 * asking user's seat.
 */
import type { SharedContentCounts } from "../../../../client/records/conversationDetails.ts";
import { messagesBefore } from "../../chats/history.ts";
import { seatIn } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";

/**
 * The final character may not be closing punctuation, so a comma or bracket right after a link
 * stays outside the match.
 */
const LINK = /(?:https?:\/\/|www\.)[^\s<>"'[\]]*[^\s<>"'[\]),.;:!?]/gi;

/** Only the numbers: a client finds the things themselves in the history. */
export function sharedContent(messenger: Messenger): void {
  messenger.route("GET /v1/conversations/:id/shared-content-counts", ({ user, param }): SharedContentCounts => {
    const counts = { media: 0, files: 0, links: 0 };
    const links = new Set<string>();
    for (const message of messagesBefore(seatIn(messenger.organisation, param("id"), user.id))) {
      if (message.gif || message.sticker) counts.media += 1;
      // Attachments of a voice message are skipped, so a recording counts neither as media nor as
      // a file.
      for (const { kind } of message.voiceDurationMs === undefined ? message.attachments : []) {
        counts[kind === "file" ? "files" : "media"] += 1;
      }
      // A link sent twice adds 2 to links but 1 to unique_links.
      for (const link of message.body.match(LINK) ?? []) {
        counts.links += 1;
        links.add(link);
      }
    }
    return { ...counts, unique_links: links.size };
  });
}
