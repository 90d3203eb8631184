import { PersonCircleGlyph, SignOutGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem, MenuSeparator } from "../../look/overlays/Menu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp } from "../../runtime/context.ts";
import { StatusMenuItem } from "../../session/availability/StatusMenuItem.tsx";

export function ProfileMenu({ position, onClose }: { position: Point; onClose: () => void }) {
  const { ownProfile, leaving } = useApp().do;
  return (
    <Menu anchor={position} label="Меню профиля" onClose={onClose}>
      <MenuItem icon={PersonCircleGlyph} onSelect={ownProfile.openOwnProfile}>
        Профиль
      </MenuItem>
      <StatusMenuItem />
      <MenuSeparator />
      <MenuItem icon={SignOutGlyph} danger onSelect={() => void leaving.leaveAccount()}>
        Выйти
      </MenuItem>
    </Menu>
  );
}
