import { folderDialog } from "../../conversations/folders/personalFolders.ts";
import { FolderGlyph, SpaceGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import { createSpaceDialog } from "../../spaces/spaceState.ts";
import "./RailCreateMenu.css";

export function RailCreateMenu(menu: { label: string; anchor: Element; onClose(): void }) {
  return (
    <Menu side="right" {...menu}>
      <CreatePlaceItems />
    </Menu>
  );
}

/** A phone has no rail, and shows them among what else can be made. */
export function CreatePlaceItems() {
  const app = useApp();
  const dialog = app.slice(folderDialog);
  return (
    <>
      <MenuItem
        className="createPlace"
        icon={SpaceGlyph}
        onSelect={() => app.slice(createSpaceDialog).set({ open: true })}
      >
        Новое пространство
        <small>
          Общее рабочее пространство - позволяет создавать общие группы, видеоконференции с ведением протокола,
          виртуальных сотрудников (ИИ-агентов)
        </small>
      </MenuItem>
      <MenuItem
        className="createPlace"
        icon={FolderGlyph}
        onSelect={() => dialog.set({ question: { kind: "create" } })}
      >
        Новая папка
        <small>Личная папка - доступна только вам, можно добавить любой чат или группу</small>
      </MenuItem>
    </>
  );
}
