import { folderDialog } from "../../conversations/folders/personalFolders.ts";
import { FolderGlyph, SpaceGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import { createSpaceDialog } from "../../spaces/spaceState.ts";
import "./RailCreateMenu.css";

export function RailCreateMenu(menu: { label: string; anchor: Element; onClose(): void }) {
  const app = useApp();
  const dialog = app.slice(folderDialog);
  return (
    <Menu className="railCreateMenu" side="right" {...menu}>
      <MenuItem icon={SpaceGlyph} onSelect={() => app.slice(createSpaceDialog).set({ open: true })}>
        Новое пространство
        <small>
          Общее рабочее пространство - позволяет создавать общие группы, видеоконференции с ведением протокола,
          виртуальных сотрудников (ИИ-агентов)
        </small>
      </MenuItem>
      <MenuItem icon={FolderGlyph} onSelect={() => dialog.set({ question: { kind: "create" } })}>
        Новая папка
        <small>Личная папка - доступна только вам, можно добавить любой чат или группу</small>
      </MenuItem>
    </Menu>
  );
}
