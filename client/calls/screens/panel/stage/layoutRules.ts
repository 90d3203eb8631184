import type { TileFacts } from "../tiles/tileRules.ts";

export const GALLERY_DENSITIES = [9, 16, 20, 25, 49] as const;
export const STRIP_PLACEMENTS = ["auto", "top", "right", "floating"] as const;

export type ShareStripPlacement = (typeof STRIP_PLACEMENTS)[number];
export type ResolvedStripPlacement = Exclude<ShareStripPlacement, "auto">;

/** A row of tiles, and how many it leaves out. */
export interface Strip {
  tiles: readonly TileFacts[];
  overflow: number;
}

/** The drawing sheet stands before the people, on the first page. */
export interface GalleryPage {
  tiles: readonly TileFacts[];
  hasSheet: boolean;
}

export type StageLayout =
  | ({ kind: "gallery" } & GalleryPage)
  | ({ kind: "share" } & Strip)
  | ({ kind: "pinned" | "fullscreen"; featured: TileFacts } & Strip);

export interface LayoutSources {
  /** The whole roster in its order. */
  tiles: readonly TileFacts[];
  gallery: readonly TileFacts[];
  page: GalleryPage;
  pinned: TileFacts | undefined;
  fullscreen: TileFacts | undefined;
  /** A screen or the drawing sheet. */
  hasSharedSurface: boolean;
  hideNonVideo: boolean;
}

const PINNED_STRIP_TILES = 6;
const FULLSCREEN_STRIP_TILES = 10;
const RIGHT_STRIP_FROM_PX = { call: 1400, conference: 1000 };

export function stageLayout(sources: LayoutSources): StageLayout {
  const { tiles, gallery, pinned, fullscreen, hideNonVideo } = sources;
  function beside(featured: TileFacts, candidates: readonly TileFacts[], most: number) {
    const shown = candidates.filter((tile) => tile !== featured).slice(0, most);
    return { featured, tiles: shown, overflow: tiles.length - 1 - shown.length };
  }

  if (fullscreen) return { kind: "fullscreen", ...beside(fullscreen, tiles, FULLSCREEN_STRIP_TILES) };
  if (sources.hasSharedSurface)
    return { kind: "share", tiles: hideNonVideo ? gallery : tiles, overflow: tiles.length - gallery.length };
  if (!pinned) return { kind: "gallery", ...sources.page };
  const candidates = tiles.filter(({ isSelf, cameraOn }) => !hideNonVideo || isSelf || cameraOn);
  return { kind: "pinned", ...beside(pinned, candidates, PINNED_STRIP_TILES) };
}

/** The pinned tile, then the others that the filter lets through. */
export function orderStageParticipants(
  tiles: readonly TileFacts[],
  pinnedIdentity: string,
  hideNonVideo: boolean,
  cameraOff: ReadonlySet<string>,
): TileFacts[] {
  const passes = ({ identity, isSelf, cameraOn }: TileFacts) =>
    identity !== pinnedIdentity && (!hideNonVideo || isSelf || cameraOn || cameraOff.has(identity));
  return [...tiles.filter(({ identity }) => identity === pinnedIdentity), ...tiles.filter(passes)];
}

export function galleryPage(
  gallery: readonly TileFacts[],
  hasSheet: boolean,
  page: number,
  capacity: number,
): GalleryPage {
  const start = page * capacity - Number(hasSheet);
  return { tiles: gallery.slice(Math.max(0, start), start + capacity), hasSheet: hasSheet && page === 0 };
}

/** Where the gallery stood when it was last shown. */
export interface GalleryPlace {
  page: number;
  capacity: number;
  firstItem?: string;
}

/** When pages change their size, the person at the top stays in view, whatever the page's number becomes. */
export function followGalleryPlace(place: GalleryPlace, items: readonly string[], capacity: number): GalleryPlace {
  const index = place.capacity !== capacity && place.firstItem ? items.indexOf(place.firstItem) : -1;
  const page = Math.min(index < 0 ? place.page : Math.floor(index / capacity), pageCountOf(items.length, capacity) - 1);
  return { page, capacity, firstItem: items[page * capacity] };
}

export function pageCountOf(itemCount: number, capacity: number): number {
  return Math.max(1, Math.ceil(itemCount / capacity));
}

export function resolveShareStripPlacement(
  preference: ShareStripPlacement,
  { width, conference, isPhoneLayout }: { width: number; conference: boolean; isPhoneLayout: boolean },
): ResolvedStripPlacement {
  if (isPhoneLayout) return "top";
  if (preference !== "auto" && (conference || preference !== "floating")) return preference;
  return width >= RIGHT_STRIP_FROM_PX[conference ? "conference" : "call"] ? "right" : "top";
}
