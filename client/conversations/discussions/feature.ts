import { onDemand, type FeatureOnDemand } from "../../frame/onDemand.ts";
import { createDiscussionHandlers, type DiscussionHandlers } from "./discussionHandlers.ts";
import { DISCUSSION_EVENTS, openDiscussionId } from "./discussionSigns.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    discussions: DiscussionHandlers;
  }
}

export const discussionsFeature: FeatureOnDemand = {
  ...onDemand("discussions", {
    wakesOn: DISCUSSION_EVENTS,
    when: (app) => openDiscussionId(app) !== "",
    load: async () => (await import("./liveDiscussions.ts")).liveDiscussions,
  }),
  handlers: {
    // Part of the start: a comment that is typed while its code loads would be posted in the channel.
    discussions: createDiscussionHandlers,
  },
};
