import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { followRecapLink, recapAddressEffect, recapAddress } from "./recapAddress.ts";

export const recapFeature: Feature = {
  attachmentViews: { markdown: async () => (await import("./recapViews.ts")).recapViews },
  followLink: followRecapLink,
  effects: [recapAddressEffect],
  dialogs: [
    lazyDialog({
      slice: recapAddress,
      isOpen: ({ attachmentId }) => attachmentId !== "",
      load: async () => (await import("./RecapRoute.tsx")).RecapRoute,
      close: (app) => app.slice(recapAddress).set({ attachmentId: "" }),
    }),
  ],
};
