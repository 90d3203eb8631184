import { folderDialog, type ChatFolder } from "../../conversations/folders/personalFolders.ts";
import { SettingsGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp } from "../../runtime/context.ts";

export function FolderMenu({ folder, ...menu }: { folder: ChatFolder; anchor: Point; onClose(): void }) {
  const dialog = useApp().slice(folderDialog);
  return (
    <Menu label="Действия папки" {...menu}>
      <MenuItem icon={SettingsGlyph} onSelect={() => dialog.set({ question: { kind: "rename", folder } })}>
        Настройки папки
      </MenuItem>
      <MenuItem icon={TrashGlyph} danger onSelect={() => dialog.set({ question: { kind: "delete", folder } })}>
        Удалить папку
      </MenuItem>
    </Menu>
  );
}
