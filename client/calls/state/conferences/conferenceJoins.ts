import { ConferenceJoinIntents } from "../../../core/calls/ConferenceJoinIntents.ts";
import { defineResource } from "../../../runtime/runtime.ts";

/** What the user is about to enter. An answer that the user has meanwhile turned away from is dropped. */
export const conferenceJoins = defineResource("conferenceJoins", "account", () => ({
  intents: new ConferenceJoinIntents(),
  /** Rises with every action on a conference. */
  epoch: 0,
  /** Typed on a conference's page, for the tries that follow by themselves. */
  passwords: new Map<string, string>(),
}));
