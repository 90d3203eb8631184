export interface GalleryGrid {
  capacity: number;
  columns: number;
  rows: number;
  /** The side of one square tile in pixels, not rounded. */
  tileSize: number;
}

export const GALLERY_GAP_PX = 14;
const SMALLEST_TILE_PX = 112;
const LARGEST_TILE_PX = 560;

/** The most tiles, up to `count` and `maxTiles`, that stay large enough to show a face; at least one. */
export function computeGalleryGrid(width: number, height: number, count: number, maxTiles: number): GalleryGrid {
  for (let tiles = Math.min(count, maxTiles); tiles > 1; tiles--) {
    const grid = bestGridOf(tiles, width, height);
    if (grid.tileSize >= SMALLEST_TILE_PX) return grid;
  }
  return bestGridOf(1, width, height);
}

function bestGridOf(capacity: number, width: number, height: number): GalleryGrid {
  const share = (length: number, parts: number) => (length - GALLERY_GAP_PX * (parts - 1)) / parts;
  let best = { capacity, columns: 1, rows: capacity, tileSize: 0 };
  for (let columns = 1; columns <= capacity; columns++) {
    const rows = Math.ceil(capacity / columns);
    const tileSize = Math.min(share(width, columns), share(height, rows), LARGEST_TILE_PX);
    if (tileSize > best.tileSize) best = { capacity, columns, rows, tileSize };
  }
  return best;
}
