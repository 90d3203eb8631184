import { folderDialog } from "../../conversations/folders/personalFolders.ts";
import { FolderGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import "./RailCreateMenu.css";

export function RailCreateMenu(menu: { label: string; anchor: Element; onClose(): void }) {
  const dialog = useApp().slice(folderDialog);
  return (
    <Menu className="railCreateMenu" side="right" {...menu}>
      <MenuItem icon={FolderGlyph} onSelect={() => dialog.set({ question: { kind: "create" } })}>
        Новая папка
        <small>Личная папка - доступна только вам, можно добавить любой чат или группу</small>
      </MenuItem>
    </Menu>
  );
}
