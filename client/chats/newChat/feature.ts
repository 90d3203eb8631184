import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";

export const newChatFeature: Feature = {
  handlers: {
    discovery: later(async () => (await import("./discoveryHandlers.ts")).createDiscoveryHandlers),
  },
  dialogs: [
    lazyDialog({
      slice: navigation,
      isOpen: (place) => place.sidePage === "discovery",
      load: async () => (await import("./NewChatDiscoveryPanel.tsx")).NewChatDiscoveryPanel,
      close: (app) => app.do.navigation.showSidePage(null),
    }),
  ],
};
