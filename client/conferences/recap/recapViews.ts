import type { AttachmentViews } from "../../content/viewer/attachmentViews.ts";
import { lazyCode } from "../../frame/layout/lazyView.tsx";
import { RecapChatCard } from "./RecapChatCard.tsx";

/** Most Markdown files are no recap, so the viewer waits for the first that is opened. */
export const recapViews: AttachmentViews = {
  Card: RecapChatCard,
  Viewer: lazyCode(
    async () => (await import("./RecapAttachmentView.tsx")).RecapAttachmentView,
    ({ children }) => children,
  ).View,
};
