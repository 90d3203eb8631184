import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";

export interface NewChatHandlers {
  openNewChat(): void;
  closeNewChat(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    newChat: NewChatHandlers;
  }
}

export const newChatFeature: Feature = {
  handlers: {
    newChat: (app) => ({
      openNewChat: () => app.slice(navigation).set({ sidePage: "discovery" }),
      closeNewChat: () => app.slice(navigation).set({ sidePage: null }),
    }),
    discovery: later(async () => (await import("./discoveryHandlers.ts")).createDiscoveryHandlers),
  },
  dialogs: [
    lazyDialog({
      slice: navigation,
      isOpen: (place) => place.sidePage === "discovery",
      load: async () => (await import("./NewChatDiscoveryPanel.tsx")).NewChatDiscoveryPanel,
      close: (app) => app.do.newChat.closeNewChat(),
    }),
  ],
};
