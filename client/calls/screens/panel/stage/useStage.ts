import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { listCallEndpoints } from "../../../engine/participants/callEndpoints.ts";
import type { CallRoomHandle } from "../../../engine/room/CallRoomHandle.ts";
import { computeGalleryGrid } from "../../../engine/stage/galleryGridRules.ts";
import { useSpeakerOrdering } from "../../../engine/stage/useSpeakerOrdering.ts";
import type { CallSurfacePresentation } from "../../../state/callView.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { CallFlags } from "../model/flagRules.ts";
import { useElementSize } from "../../../../frame/layout/useElementSize.ts";
import type { DrawingControls } from "../model/useDrawing.ts";
import type { Fullscreen } from "../model/useFullscreen.ts";
import { useSteady, useSteadyHandler } from "../model/useSteady.ts";
import { tileFacts } from "../tiles/tileFacts.ts";
import { pickFeaturedParticipant, type TileFacts } from "../tiles/tileRules.ts";
import {
  followGalleryPlace,
  orderStageParticipants,
  galleryPage,
  type GalleryPlace,
  pageCountOf,
} from "./layoutRules.ts";
import { resolveShareStripPlacement, stageLayout } from "./layoutRules.ts";
import { stageRoster } from "./rosterRules.ts";
import { useStagePreferences } from "./useStagePreferences.ts";
import { tileIdentityAt, useTilesInUse } from "./useTilesInUse.ts";

interface StageSources {
  props: CallPanelProps;
  room: CallRoomHandle;
  flags: CallFlags;
  drawing: DrawingControls;
  fullscreen: Fullscreen;
  presentation: CallSurfacePresentation;
  panel: RefObject<HTMLElement | null>;
  width: number;
}

export type Stage = ReturnType<typeof useStage>;

const MOST_TILES_WITHOUT_ROOM = 9;
/** Among the identities of the gallery. */
const SHEET_SLOT = "__drawing-sheet";

/** Who is on the stage, in which order and layout, and who of them is in view. */
export function useStage({ props, room, flags, drawing, fullscreen, presentation, panel, width }: StageSources) {
  const { call, isPhoneLayout } = props;
  const hasSharedSurface = flags.hasSharedScreen || drawing.sheetShown;
  const hasSheet = drawing.sheetId !== "";
  const preferences = useStagePreferences();
  const { density, hideNonVideo } = preferences;
  const [viewport, viewportRef] = useElementSize();
  const [place, setPlace] = useState<GalleryPlace>({ page: 0, capacity: 0 });
  const [manualBrowsing, setManualBrowsing] = useState(false);
  const [inStripView, setInStripView] = useState<readonly string[]>([]);
  const [pinnedIdentity, togglePin] = usePin(props, panel);
  const [lastSpeaker, setLastSpeaker] = useState("");
  const tilesInUse = useTilesInUse(panel);

  const roster = rosterTiles(props, room, flags);
  const identities = useSteady(identitiesOf(roster));
  const byIdentity = new Map(roster.map((tile) => [tile.identity, tile]));
  const inOrder = (order: readonly string[]) => order.flatMap((id) => byIdentity.get(id) ?? []);
  const fullscreenIdentity = fullscreen.target?.kind === "participant" ? fullscreen.target.identity : "";
  if (fullscreenIdentity && !identities.includes(fullscreenIdentity)) fullscreen.dropTarget();

  const limit = flags.roomChrome ? density : MOST_TILES_WITHOUT_ROOM;
  const { capacity, columns } = computeGalleryGrid(viewport.width, viewport.height, density, limit);
  const pageOf = (list: readonly TileFacts[], page: number) => list.slice(page * capacity, (page + 1) * capacity);

  const { order, cameraOff } = useSpeakerOrdering({
    session: call.room_name || call.id,
    identities,
    speaking: room.activeSpeakerIdentities,
    enabled: !manualBrowsing && presentation === "full",
    isSelective: hasSharedSurface || hideNonVideo || identities.length > capacity,
    firstRow: hasSharedSurface ? Math.max(1, inStripView.length) : columns,
    visible: (tried, keptWithoutCamera) =>
      hasSharedSurface
        ? inStripView
        : identitiesOf(
            pageOf(orderStageParticipants(inOrder(tried), pinnedIdentity, hideNonVideo, keptWithoutCamera), place.page),
          ),
    protected: () => new Set([pinnedIdentity, fullscreenIdentity, ...tilesInUse()]),
  });

  const tiles = inOrder(order);
  const gallery = orderStageParticipants(tiles, pinnedIdentity, hideNonVideo, cameraOff);
  const items = [...(hasSheet ? [SHEET_SLOT] : []), ...identitiesOf(gallery)];
  const shown = followGalleryPlace(place, items, capacity);
  if (shown.page !== place.page || capacity !== place.capacity || shown.firstItem !== place.firstItem) setPlace(shown);
  const page = galleryPage(gallery, hasSheet, shown.page, capacity);
  const layout = stageLayout({
    tiles,
    gallery,
    page,
    hideNonVideo,
    hasSharedSurface,
    pinned: tiles.find(({ identity }) => identity === pinnedIdentity),
    fullscreen: tiles.find(({ identity }) => identity === fullscreenIdentity),
  });
  const featured = pickFeaturedParticipant(tiles, lastSpeaker);
  if (featured?.speaking && featured.identity !== lastSpeaker) setLastSpeaker(featured.identity);

  function onScreen(): readonly string[] {
    if (presentation === "hidden") return [];
    if (presentation === "mini") return featured && !flags.remoteShare ? [featured.identity] : [];
    if (layout.kind === "share") return inStripView;
    return identitiesOf(layout.kind === "gallery" ? layout.tiles : [layout.featured, ...layout.tiles]);
  }

  function goToPage(index: number) {
    setPlace({ page: index, capacity });
    setManualBrowsing(index > 0);
  }

  return {
    identities,
    tiles,
    featured,
    layout,
    onScreen: onScreen(),
    preferences,
    pinnedIdentity,
    togglePin,
    viewportRef,
    capacity,
    board: computeGalleryGrid(viewport.width, viewport.height, page.tiles.length + Number(page.hasSheet), capacity),
    hiddenNonVideoCount: tiles.length - gallery.length,
    page: shown.page,
    pageCount: pageCountOf(items.length, capacity),
    goToPage,
    stripPlacement: resolveShareStripPlacement(preferences.stripPlacement, {
      width,
      isPhoneLayout,
      conference: flags.conference,
    }),
    setInStripView,
    manualBrowsing,
    startBrowsing: () => setManualBrowsing(true),
    returnToSpeakers() {
      goToPage(0);
      panel.current?.querySelector(".tileStrip")?.scrollTo(0, 0);
    },
  };
}

function rosterTiles(props: CallPanelProps, room: CallRoomHandle, { incoming, inCall }: CallFlags): TileFacts[] {
  const { call, currentUserId, currentDeviceId } = props;
  const { participantMedia, connectedParticipantIds, selfParticipant, joined } = room;
  const ownIdentity = selfParticipant?.livekit_identity || `${currentUserId}:${currentDeviceId}`;
  const connecting = room.roomState !== "connected";
  const own = { currentUserId, ownIdentity, incoming, connecting, showsSelf: joined || inCall };
  const roster = stageRoster({ call, participantMedia, connectedParticipantIds, ...own });
  const people = new Map(call.participants.map((person) => [person.user_id, person]));
  return roster.map((entry) => tileFacts(entry, people.get(entry.user_id), call, room, ownIdentity));
}

function identitiesOf(tiles: readonly TileFacts[]): string[] {
  return tiles.map(({ identity }) => identity);
}

/** A pin outlasts a short absence: it goes only when the record no longer lists the device. */
function usePin({ call }: CallPanelProps, panel: RefObject<HTMLElement | null>) {
  const [pinned, setPinned] = useState("");
  if (pinned && !listCallEndpoints(call).some(({ livekit_identity }) => livekit_identity === pinned)) setPinned("");

  // Another layout draws its tiles anew; the keyboard stays with the same person.
  const focused = useRef<string>(undefined);
  useLayoutEffect(() => {
    if (!focused.current) return;
    const tile = `[data-participant-identity="${CSS.escape(focused.current)}"]`;
    panel.current?.querySelector<HTMLElement>(`${tile} > .callTilePress`)?.focus({ preventScroll: true });
    focused.current = undefined;
  }, [pinned, panel]);

  const togglePin = useSteadyHandler((identity: string) => {
    focused.current = tileIdentityAt(document.querySelector(":focus-visible"));
    setPinned(identity === pinned ? "" : identity);
  });
  return [pinned, togglePin] as const;
}
