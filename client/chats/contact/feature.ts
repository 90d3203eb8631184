import { returnContext, setWayBack } from "../../conversations/opening/returnContext.ts";
import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { FoundUser } from "../../records/search.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { createContactPageHandlers } from "./contactPageHandlers.ts";
import { createReturnHandlers } from "./returnHandlers.ts";
import { forgetSharedGroup } from "./sharedGroups.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    contact: { readonly userId: string; readonly sourceMessageId?: string; readonly person?: FoundUser };
  }
}

const Page = lazyPage(async () => (await import("./ContactDetailsPage.tsx")).ContactDetailsPage);

export const contactPageFeature: Feature = {
  handlers: {
    contactPage: createContactPageHandlers,
    returns: createReturnHandlers,
  },
  detailsPages: { contact: { Page } },
  hears: {
    conversationRemoved(app, { conversationId }) {
      forgetSharedGroup(app, conversationId);
      if (app.slice(returnContext).get().dmReturnContext?.sourceConversationId === conversationId) setWayBack(app);
    },
  },
};
