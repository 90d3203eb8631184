import type { FailureRecord } from "../../../conversations/loadFailure.ts";
import { defineResource } from "../../../runtime/runtime.ts";

export const conferenceLoads = defineResource("conferenceLoads", "account", () => ({
  /** Rises with everything that a list asked for earlier cannot know of. */
  epoch: 0,
  failure: null as FailureRecord | null,
  flight: null as Promise<void> | null,
}));
