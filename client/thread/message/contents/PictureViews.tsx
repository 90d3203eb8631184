import { useEffect } from "react";
import { albumLayout } from "../../../content/media/albumLayout.ts";
import { GifMedia } from "../../../content/media/GifMedia.tsx";
import { fitMediaSize, statedRatio } from "../../../content/media/mediaSize.ts";
import { MessageMediaAlbum } from "../../../content/media/MessageMediaAlbum.tsx";
import { mediaViewerItems, refreshViewerItems } from "../../../content/viewer/viewerItems.ts";
import type { Attachment } from "../../../records/message.ts";
import { useApp } from "../../../runtime/context.ts";
import type { ContentProps } from "../messageContent.ts";
import { originLabel } from "./originLabel.ts";

export function AlbumContent(props: ContentProps) {
  const app = useApp();
  const { message, setting, text, foot } = props;
  const { attachments } = message;
  const album = albumLayout(attachments);
  useEffect(() => refreshViewerItems(app, attachments ?? []), [app, attachments]);

  function openMediaViewer(attachment: Attachment) {
    const items = mediaViewerItems(message, originLabel(props));
    app.do.viewer.openViewer({ kind: "media", items, index: album.items.indexOf(attachment) });
  }

  return (
    <MessageMediaAlbum
      album={album}
      accessToken={setting.assetToken}
      textFollows={Boolean(text) || album.otherAttachments.length > 0}
      messageMetaOverlay={foot}
      onOpen={openMediaViewer}
    />
  );
}

export function MessageGifCard({ message: { gif }, setting, foot }: ContentProps) {
  if (!gif) return null;
  const { width, height } = fitMediaSize(statedRatio(gif));
  return (
    <div className="messageMediaAlbum messageMediaAlbum-single" style={{ width }}>
      <div className="messageMediaTile" style={{ aspectRatio: width / height }}>
        <GifMedia gif={gif} accessToken={setting.assetToken} />
        <span className="mediaTileName">GIF</span>
      </div>
      {foot && <span className="mediaFoot">{foot}</span>}
    </div>
  );
}
