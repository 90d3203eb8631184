import type { SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { ChannelGlyph, ComposeGlyph, FolderGlyph, PeopleGlyph, SparkleGlyph } from "../../look/icons/glyphs.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import type { Space } from "../../records/space.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ForumImportItem } from "../../business/imports/ForumImportItem.tsx";
import { CreatePlaceItems } from "../rail/RailCreateMenu.tsx";

interface SidebarCreateMenuProps {
  /** The one that the list is narrowed to. Channels exist only inside a space. */
  space: Space | undefined;
  folder: SpaceChatFolder | undefined;
  anchor: Element;
  onClose(): void;
}

export function SidebarCreateMenu({ space, folder, ...menu }: SidebarCreateMenuProps) {
  const app = useApp();
  const { groupCreation } = app.do;
  const isPhone = useSlice(layout, ({ layoutMode }) => layoutMode === "phone");
  const where = folder ? `в папке ${folder.title}` : `в пространстве ${space?.title}`;
  return (
    <Menu label="Создать чат" align="end" {...menu}>
      <MenuItem icon={ComposeGlyph} onSelect={() => app.do.navigation.showSidePage("discovery")}>
        Новый чат
      </MenuItem>
      <MenuItem icon={PeopleGlyph} onSelect={() => groupCreation.startGroupCreation(false)}>
        {space ? `Группа ${where}` : "Группа"}
      </MenuItem>
      {CHANNELS_ENABLED && space && (
        <MenuItem icon={ChannelGlyph} onSelect={() => groupCreation.startGroupCreation(true)}>
          Канал {where}
        </MenuItem>
      )}
      {space && (
        <MenuItem
          icon={FolderGlyph}
          onSelect={() => app.do.navigation.showDialog({ type: "space-folder", spaceId: space.id })}
        >
          Папка в пространстве {space.title}
        </MenuItem>
      )}
      {space && !folder && (
        <MenuItem
          icon={SparkleGlyph}
          onSelect={() =>
            app.do.navigation.openDetailsPanel({
              type: "space-ai-agent-editor",
              spaceId: space.id,
              returnTo: "previous",
            })
          }
        >
          AI-агент {where}
        </MenuItem>
      )}
      {folder && (
        <MenuItem
          icon={SparkleGlyph}
          onSelect={() =>
            app.do.navigation.openDetailsPanel({
              type: "space-folder-agent-picker",
              spaceId: folder.spaceId,
              folderId: folder.id,
            })
          }
        >
          Добавить AI-агента
        </MenuItem>
      )}
      {folder && <ForumImportItem folder={folder} />}
      {/* Elsewhere the rail has them. */}
      {isPhone && !space && <CreatePlaceItems />}
    </Menu>
  );
}
