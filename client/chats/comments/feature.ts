import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    "new-thread": { readonly conversationId: string; readonly messageId: string };
    "rename-thread": { readonly conversationId: string };
    "move-to-discussion": { readonly conversationId: string; readonly messageIds: readonly string[] };
  }
}

const load = async () => (await import("./DiscussionDialogs.tsx")).DiscussionDialogs;

export const commentsFeature: Feature = {
  dialogs: [dialogOf("new-thread", load), dialogOf("rename-thread", load), dialogOf("move-to-discussion", load)],
};
