import { onDemand, type FeatureOnDemand } from "../../frame/onDemand.ts";
import { later } from "../../runtime/later.ts";
import type { DiscussionHandlers } from "./discussionHandlers.ts";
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
    discussions: later(async () => (await import("./discussionHandlers.ts")).createDiscussionHandlers),
  },
};
