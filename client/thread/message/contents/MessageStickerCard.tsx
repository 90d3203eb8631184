import { StickerView } from "../../../content/stickers/StickerView.tsx";
import type { ContentProps } from "../messageContent.ts";
import "./MessageStickerCard.css";

export function MessageStickerCard({ message: { sticker }, setting, foot }: ContentProps) {
  return (
    <div className="messageSticker" title={sticker?.title}>
      {sticker && <StickerView sticker={sticker} accessToken={setting.assetToken} />}
      {foot}
    </div>
  );
}
