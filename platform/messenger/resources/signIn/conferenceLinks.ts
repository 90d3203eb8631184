/*
 * Lets a caller without a session look up a conference by its join token, scanning the stored
 * conferences and answering with the invitation page's data, or 404 when no token matches.
 */
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { invitationPage } from "../conferences/conferenceRecord.ts";
import { storedConferences } from "../conferences/storedConference.ts";

/** What a guest may know of a meeting before signing in. */
export function conferenceLinks(messenger: Messenger): void {
  messenger.publicRoute("GET /v1/conference-links/:token", ({ param }) => {
    const conference = storedConferences(messenger)
      .values()
      .find(({ joinLinkToken }) => joinLinkToken === param("token"));
    if (!conference) throw new Refusal(404, "not_found", "Конференция не найдена.");
    return { conference: invitationPage(messenger, conference) };
  });
}
