import type { CSSProperties } from "react";
import { GALLERY_GAP_PX } from "../../../engine/stage/galleryGridRules.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { OverflowTile } from "../tiles/CallParticipantTile.tsx";
import { SheetTile } from "./SheetTile.tsx";
import type { TileFacts } from "../tiles/tileRules.ts";
import type { GalleryPage, Strip } from "./layoutRules.ts";
import { ShareLayout } from "./ShareLayout.tsx";
import { StageTile } from "./StageTile.tsx";
import "./CallStage.css";

const MOST_ROOMY_TILES = 4;
/** Under this side a tile has no room for a full-size name. */
const ROOMY_TILE_PX = 240;

export function CallStage() {
  const { layout } = useCallPanel().stage;
  if (layout.kind === "gallery") return <Gallery {...layout} />;
  if (layout.kind === "share") return <ShareLayout strip={layout} />;
  return <FocusLayout featured={layout.featured} strip={layout} />;
}

function Gallery({ tiles, hasSheet }: GalleryPage) {
  const { board, viewportRef } = useCallPanel().stage;
  const side = Math.floor(board.tileSize);
  const style = {
    "--call-gallery-tile-size": `${side}px`,
    "--call-gallery-board-width": `${board.columns * (side + GALLERY_GAP_PX) - GALLERY_GAP_PX}px`,
    gap: GALLERY_GAP_PX,
  } as CSSProperties;
  const compact = tiles.length + Number(hasSheet) > MOST_ROOMY_TILES && board.tileSize < ROOMY_TILE_PX;
  return (
    <div ref={viewportRef} className="callGalleryViewport">
      <div className="callGallery" style={style}>
        {hasSheet && <SheetTile />}
        {tiles.map((tile) => (
          <StageTile key={tile.identity} tile={tile} compact={compact} />
        ))}
      </div>
    </div>
  );
}

function FocusLayout({ featured, strip }: { featured: TileFacts; strip: Strip }) {
  const hasSheet = useCallPanel().drawing.sheetId !== "";
  return (
    <div className="callFocus">
      <div className="callFocusStage">
        <StageTile key={featured.identity} tile={featured} featured />
      </div>
      {(hasSheet || strip.tiles.length + strip.overflow > 0) && (
        <div className="tileStrip scrolls">
          {hasSheet && <SheetTile />}
          {strip.tiles.map((tile) => (
            <StageTile key={tile.identity} tile={tile} compact />
          ))}
          <OverflowTile count={strip.overflow} />
        </div>
      )}
    </div>
  );
}
