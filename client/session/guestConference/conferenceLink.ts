import { isDesktop } from "../../core/desktop/bridge.ts";
import { readConferenceTokenFromUrl } from "../../core/links/linkReaders.ts";
import type { Conference } from "../../records/conference.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { readPendingConference } from "./pendingConference.ts";

/** A conference link that waits to be opened. It belongs to the device, since it has to outlive the sign-in. */
export const conferenceLink = defineSlice("conferenceLink", "device", () => ({
  pendingConferenceToken: readConferenceTokenFromUrl() || (isDesktop() ? readPendingConference() : ""),
  /** The conference is to be opened here. In a browser the user chooses between that and the app. */
  conferenceLinkAutoOpen: isDesktop(),
  conferenceLanding: null as Conference | null,
  conferenceLandingError: "",
}));
