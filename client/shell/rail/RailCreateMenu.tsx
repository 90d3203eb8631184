import { FolderGlyph, SpaceGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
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
  const { showDialog } = useApp().do.navigation;
  return (
    <>
      <MenuItem className="createPlace" icon={SpaceGlyph} onSelect={() => showDialog({ type: "new-space" })}>
        Новое пространство
        <small>
          Общее рабочее пространство - позволяет создавать общие группы, видеоконференции с ведением протокола,
          виртуальных сотрудников (ИИ-агентов)
        </small>
      </MenuItem>
      <MenuItem className="createPlace" icon={FolderGlyph} onSelect={() => showDialog({ type: "new-folder" })}>
        Новая папка
        <small>Личная папка - доступна только вам, можно добавить любой чат или группу</small>
      </MenuItem>
    </>
  );
}
