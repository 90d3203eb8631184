import { SettingsGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp } from "../../runtime/context.ts";

export function SpaceMenu({ spaceId, ...menu }: { spaceId: string; anchor: Point; onClose(): void }) {
  const { spaces } = useApp().do;
  return (
    <Menu label="Действия пространства" {...menu}>
      <MenuItem icon={SettingsGlyph} onSelect={() => spaces.openSpaceSettings(spaceId)}>
        Настройки пространства
      </MenuItem>
    </Menu>
  );
}
