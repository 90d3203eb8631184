import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { ForumImportItem } from "../../business/imports/ForumImportItem.tsx";
import { personalFolders } from "../../conversations/folders/personalFolders.ts";
import { handleSetFolderHiddenFromAllChats } from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import {
  ArrowDownGlyph,
  ArrowUpGlyph,
  EyeGlyph,
  EyeOffGlyph,
  SettingsGlyph,
  TrashGlyph,
} from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { RailDropTarget } from "./railDragging.ts";
import { itemOf, moveEntry, peersOf } from "./railEntries.ts";

interface RailMenuProps {
  /** The space or folder in the rail. */
  entry: HTMLElement;
  anchor: Point;
  onClose(): void;
}

interface ItemsProps {
  id: string;
  /** Those that all entries have. */
  children: ReactNode;
}

const KINDS = {
  space: { label: "Действия пространства", Items: SpaceItems },
  spaceFolder: { label: "Действия папки пространства", Items: SpaceFolderItems },
  folder: { label: "Действия папки", Items: FolderItems },
};

export function RailMenu({ entry, ...menu }: RailMenuProps) {
  const { kind, id } = itemOf(entry);
  const { label, Items } = KINDS[kind];
  return (
    <Menu label={label} {...menu}>
      <Items id={id}>
        <MoveItems entry={entry} />
      </Items>
    </Menu>
  );
}

/** What a pointer does by dragging. */
function MoveItems({ entry }: { entry: HTMLElement }) {
  const app = useApp();
  const peers = peersOf(entry);
  const place = peers.findIndex(({ key }) => key === itemOf(entry).key);
  const [above, below] = [peers[place - 1], peers[place + 1]];

  function move(target: RailDropTarget) {
    flushSync(() => moveEntry(app, entry, target));
    // The closing menu has given the focus back to the entry, which then lost it on its way.
    entry.focus();
  }

  return (
    <>
      {above && (
        <MenuItem icon={ArrowUpGlyph} onSelect={() => move({ item: above, placement: "before" })}>
          Переместить выше
        </MenuItem>
      )}
      {below && (
        <MenuItem icon={ArrowDownGlyph} onSelect={() => move({ item: below, placement: "after" })}>
          Переместить ниже
        </MenuItem>
      )}
    </>
  );
}

function SpaceItems({ id, children }: ItemsProps) {
  const { spaces } = useApp().do;
  return (
    <>
      <MenuItem icon={SettingsGlyph} onSelect={() => spaces.openSpaceSettings(id)}>
        Настройки пространства
      </MenuItem>
      {children}
    </>
  );
}

function FolderItems({ id, children }: ItemsProps) {
  const { showDialog } = useApp().do.navigation;
  const folder = useSlice(personalFolders, ({ folders }) => folders.find((one) => one.id === id));
  if (!folder) return null;
  return (
    <>
      <MenuItem icon={SettingsGlyph} onSelect={() => showDialog({ type: "rename-folder", folder })}>
        Настройки папки
      </MenuItem>
      {children}
      <MenuItem icon={TrashGlyph} danger onSelect={() => showDialog({ type: "delete-folder", folder })}>
        Удалить папку
      </MenuItem>
    </>
  );
}

function SpaceFolderItems({ id: folderId, children }: ItemsProps) {
  const app = useApp();
  const folder = useSlice(spaceFolders, ({ folders }) => folders.find((one) => one.id === folderId));
  if (!folder) return null;
  const { spaceId, hiddenFromAllChats: hidden } = folder;
  return (
    <>
      <ForumImportItem folder={folder} />
      <MenuItem
        icon={SettingsGlyph}
        onSelect={() => app.do.navigation.showDialog({ type: "space-folder", spaceId, folderId })}
      >
        Настройки папки
      </MenuItem>
      <MenuItem
        icon={hidden ? EyeGlyph : EyeOffGlyph}
        onSelect={() => void handleSetFolderHiddenFromAllChats(app, folder, !hidden)}
      >
        {hidden ? "Показывать во всех чатах" : "Не показывать во всех чатах"}
      </MenuItem>
      {children}
    </>
  );
}
