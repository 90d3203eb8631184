import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { attachmentViewer } from "./viewerState.ts";

export const viewerFeature: Feature = {
  handlers: {
    viewer: (app) => ({
      openViewer: (viewer) => app.slice(attachmentViewer).set({ viewer }),
      closeViewer: () => app.slice(attachmentViewer).set({ viewer: null }),
    }),
  },
  dialogs: [
    lazyDialog({
      slice: attachmentViewer,
      isOpen: ({ viewer }) => viewer !== null,
      load: async () => (await import("./AttachmentViewerDialog.tsx")).AttachmentViewerDialog,
      close: (app) => app.do.viewer.closeViewer(),
    }),
  ],
};
