import { ForumImportItem } from "../../business/imports/ForumImportItem.tsx";
import { handleSetFolderHiddenFromAllChats } from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { spaceFolderDialogs, type SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import { EyeGlyph, EyeOffGlyph, SettingsGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp } from "../../runtime/context.ts";

export function SpaceFolderMenu({ folder, ...menu }: { folder: SpaceChatFolder; anchor: Point; onClose(): void }) {
  const app = useApp();
  const { id: folderId, spaceId, hiddenFromAllChats: hidden } = folder;
  return (
    <Menu label="Действия папки пространства" {...menu}>
      <ForumImportItem folder={folder} />
      <MenuItem
        icon={SettingsGlyph}
        onSelect={() => app.slice(spaceFolderDialogs).set({ folderSettingsTarget: { spaceId, folderId } })}
      >
        Настройки папки
      </MenuItem>
      <MenuItem
        icon={hidden ? EyeGlyph : EyeOffGlyph}
        onSelect={() => void handleSetFolderHiddenFromAllChats(app, folder, !hidden)}
      >
        {hidden ? "Показывать во всех чатах" : "Не показывать во всех чатах"}
      </MenuItem>
    </Menu>
  );
}
