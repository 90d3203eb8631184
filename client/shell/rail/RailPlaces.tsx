import { useEffect, useRef, useState, type DragEvent, type MouseEvent } from "react";
import { conferences } from "../../calls/state/conferenceState.ts";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { applyStoredOrder, switcherKey, useRailArrangement } from "../../conversations/folders/railArrangement.ts";
import { isSuspended } from "../../conversations/list/conversationList.ts";
import { useUnreadTotals } from "../../conversations/list/listViews.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { lazyExtra } from "../../frame/layout/lazyView.tsx";
import { navigation, type SidebarScope } from "../../frame/navigation/navigationState.ts";
import { FolderGlyph, HashGlyph } from "../../look/icons/glyphs.ts";
import type { Point } from "../../look/overlays/placement.ts";
import type { Space } from "../../records/space.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { RailButton } from "./RailButton.tsx";
import type { RailDragItem } from "./railDragging.ts";

const RailMenu = lazyMenu(async () => (await import("./RailMenu.tsx")).RailMenu);
const RailDropZone = lazyExtra(async () => (await import("./RailDropZone.tsx")).RailDropZone);

/** The spaces and the personal folders, in the order that the user has given them. */
export function RailPlaces({ wide }: { wide: boolean }) {
  const app = useApp();
  const me = useUserFacts();
  const unread = useUnreadTotals();
  const shown = useSlice(navigation, (place) => place.sidebarScope);
  const { order, spaces, folders, foldersOf } = useRailArrangement();
  const [dragged, setDragged] = useState<HTMLElement | null>(null);
  const [menu, setMenu] = useState<{ entry: HTMLElement; anchor: Point } | null>(null);
  const list = useRef<HTMLDivElement>(null);
  // A folder that has just been made is the last one, and may lie below the edge.
  useEffect(() => {
    if (shown) list.current?.querySelector('[aria-current="true"]')?.scrollIntoView({ block: "nearest" });
  }, [shown]);

  function entryProps(place: SidebarScope, scopeWhenWide: RailDragItem["scope"]) {
    const item: RailDragItem = { ...place, key: switcherKey(place), scope: wide ? scopeWhenWide : "rail" };
    return {
      wide,
      "aria-current": shown !== null && switcherKey(shown) === item.key,
      "data-rail-item": JSON.stringify(item),
      draggable: true,
      onClick: () => app.do.navigation.selectSidebarScope(place),
      onPointerDown: RailDropZone.preload,
      onDragStart({ dataTransfer, currentTarget }: DragEvent<HTMLElement>) {
        dataTransfer.effectAllowed = "move";
        dataTransfer.setData("application/x-velmo-rail-item", JSON.stringify(item));
        setDragged(currentTarget);
      },
      onDragEnd: () => setDragged(null),
      onContextMenu(event: MouseEvent<HTMLElement>) {
        event.preventDefault();
        setMenu({ entry: event.currentTarget, anchor: { x: event.clientX, y: event.clientY } });
      },
    };
  }

  /** Whoever is in a conference stays there, and sees the space's chats beside it. */
  function selectRailSpace({ id }: Space) {
    const isInConference = app.slice(conferences).get().activeConferenceId !== "";
    if (isInConference) app.do.navigation.selectSidebarScope({ kind: "space", id });
    else app.do.spaces.openSpaceSettings(id);
  }

  const spaceFolderButtons = (space: Space) =>
    foldersOf(space.id).map((folder) => (
      <RailButton
        key={switcherKey({ kind: "spaceFolder", id: folder.id })}
        className="railSpaceFolder"
        label={wide ? folder.title : `${space.title}: ${folder.title}`}
        caption={folder.title}
        picture={wide ? <HashGlyph /> : <Avatar kind="space" title={space.title} src={userAvatarSrc(space, me)} />}
        count={unread.byFolder[folder.id]}
        {...entryProps({ kind: "spaceFolder", id: folder.id }, `space-folders:${space.id}`)}
      />
    ));
  const spaceButtons = spaces.flatMap((space) => [
    <RailButton
      key={switcherKey({ kind: "space", id: space.id })}
      label={space.title}
      picture={<Avatar kind="space" title={space.title} src={userAvatarSrc(space, me)} />}
      count={unread.bySpace[space.id]}
      {...entryProps({ kind: "space", id: space.id }, "spaces")}
      {...(isSuspended(space) && { className: "railSpace-suspended", "aria-description": "Приостановлено" })}
      onClick={() => selectRailSpace(space)}
    />,
    ...spaceFolderButtons(space),
  ]);
  const folderButtons = folders.map((folder) => (
    <RailButton
      key={switcherKey({ kind: "folder", id: folder.id })}
      label={folder.title}
      picture={wide ? <HashGlyph /> : <FolderGlyph />}
      count={unread.byFolder[folder.id]}
      {...entryProps({ kind: "folder", id: folder.id }, "personal-folders")}
    />
  ));

  return (
    <div ref={list} className="railSpaces scrolls">
      {wide ? spaceButtons : applyStoredOrder([...spaceButtons, ...folderButtons], order.items, ({ key }) => key ?? "")}
      {wide && folders.length > 0 && <p className="railHeading">Личные папки</p>}
      {wide && folderButtons}
      {dragged && <RailDropZone dragged={dragged} />}
      {menu && <RailMenu {...menu} onClose={() => setMenu(null)} />}
    </div>
  );
}
