import { useReducer, type CSSProperties, type ReactNode } from "react";
import type { Attachment } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import {
  albumRows,
  clampAlbumAspectRatio,
  mediaBubbleWidth,
  pickTripleLayout,
  type MediaAlbum,
} from "./albumLayout.ts";
import { mediaGeometryCache } from "./mediaGeometry.ts";
import { fitMediaSize, isUsableRatio, mediaMaxWidthPx, mediaTextMinWidthPx } from "./mediaSize.ts";
import { MessageMediaTile } from "./MessageMediaTile.tsx";
import "./media.css";

interface AlbumProps {
  album: MediaAlbum;
  accessToken: string;
  /** Something is written under the album, and needs room for it. */
  textFollows: boolean;
  /** Lies over the last tile. */
  messageMetaOverlay: ReactNode;
  onOpen(attachment: Attachment): void;
}

/** The album gives the bubble its width, so a shape that is learnt late redraws the album alone. */
export function MessageMediaAlbum({ album, accessToken, textFollows, messageMetaOverlay, onOpen }: AlbumProps) {
  const geometry = useApp().resource(mediaGeometryCache);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const { visibleItems, layout } = album;
  const ratios = visibleItems.map(geometry.get);
  const ratioAt = (index: number) => clampAlbumAspectRatio(ratios[index]);

  function tile(index: number, style?: CSSProperties) {
    const attachment = visibleItems[index];
    return (
      attachment && (
        // By place, so that the picture stays on screen while its local copy gives way to the server's.
        <MessageMediaTile
          key={index}
          attachment={attachment}
          accessToken={accessToken}
          overflowCount={index === visibleItems.length - 1 ? album.overflowCount : 0}
          style={style}
          onSize={(width, height) => {
            if (isUsableRatio(width / height) && geometry.remember(attachment, width / height)) redraw();
          }}
          onOpen={() => onOpen(attachment)}
        />
      )
    );
  }

  function row(indices: number[]) {
    return (
      <div key={indices.join("-")} className="messageMediaAlbumRow">
        {indices.map((index) => tile(index, { flexGrow: ratioAt(index), aspectRatio: ratioAt(index) }))}
      </div>
    );
  }

  function triple() {
    const { direction, leadIndex } = pickTripleLayout(ratios);
    const others = [0, 1, 2].filter((index) => index !== leadIndex);
    if (direction === "wide") return [tile(leadIndex, { aspectRatio: ratioAt(leadIndex) }), row(others)];
    // The share at which the lead is as tall as the two beside it.
    const flexGrow = others.reduce((share, index) => share + ratioAt(leadIndex) / ratioAt(index), 0);
    return (
      <div className="messageMediaAlbumRow">
        {tile(leadIndex, { flexGrow })}
        <div className="messageMediaAlbumStack">
          {others.map((index) => tile(index, { aspectRatio: ratioAt(index) }))}
        </div>
      </div>
    );
  }

  const single = layout === "single" ? fitMediaSize(ratios[0]) : undefined;
  const { bubbleWidth, centersMedia } = mediaBubbleWidth(
    single?.width ?? mediaMaxWidthPx,
    textFollows,
    mediaMaxWidthPx,
    mediaTextMinWidthPx,
  );
  return (
    <div
      className={`messageMediaAlbum messageMediaAlbum-${layout}`}
      style={{ width: bubbleWidth }}
      data-media-count={visibleItems.length}
    >
      {single
        ? tile(0, { width: centersMedia ? single.width : undefined, aspectRatio: single.width / single.height })
        : layout === "triple"
          ? triple()
          : albumRows(visibleItems.length).map(row)}
      {messageMetaOverlay && <span className="mediaFoot">{messageMetaOverlay}</span>}
    </div>
  );
}
