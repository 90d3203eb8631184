import { lineFailure } from "../../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../../frame/layout/lazyView.tsx";
import type { ContentProps, MessageContent } from "../messageContent.ts";

export const sticker: MessageContent = {
  place: "body",
  shows: (message) => message.content_kind === "sticker" && Boolean(message.sticker),
  View: lazyView<ContentProps>(
    async () => (await import("./MessageStickerCard.tsx")).MessageStickerCard,
    <div className="messageSticker" />,
    lineFailure,
  ),
  takesFoot: true,
  bubbleClass: "bubble-sticker",
};
