import { type MouseEvent, useState } from "react";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { PersonCircleGlyph, SignOutGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem, MenuSeparator } from "../../look/overlays/Menu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useOwnPresence } from "../../session/availability/ownStatus.ts";
import { StatusMenuItem } from "../../session/availability/StatusMenuItem.tsx";
import { useOwnIdentity } from "../../session/useOwnIdentity.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { profileMenuPosition } from "./profileMenuPosition.ts";
import { RailButton } from "./RailButton.tsx";

/** A press opens the own profile; a context click, the menu with the status and the way out. */
export function ProfileButton({ wide }: { wide: boolean }) {
  const { ownProfile, session } = useApp().do;
  const { displayName, photoSrc } = useOwnIdentity();
  const presence = useOwnPresence();
  const isOpen = useSlice(navigation, (place) => place.detailsPanel?.type === "profile");
  const [menuPosition, setMenuPosition] = useState<Point | null>(null);

  function openProfileMenu(event: MouseEvent<HTMLElement>) {
    event.preventDefault();
    const button = event.currentTarget.getBoundingClientRect();
    setMenuPosition(profileMenuPosition(button, { width: innerWidth, height: innerHeight }));
  }

  return (
    <>
      <RailButton
        className="railProfileButton"
        aria-label="Открыть профиль"
        aria-current={isOpen}
        aria-haspopup="menu"
        aria-expanded={menuPosition !== null}
        wide={wide}
        label="Профиль"
        caption=""
        picture={<AvatarWithPresenceDot title={displayName} src={photoSrc} status={presence} />}
        onClick={ownProfile.openOwnProfile}
        onContextMenu={openProfileMenu}
      />
      {menuPosition && (
        <Menu anchor={menuPosition} label="Меню профиля" onClose={() => setMenuPosition(null)}>
          <MenuItem icon={PersonCircleGlyph} onSelect={ownProfile.openOwnProfile}>
            Профиль
          </MenuItem>
          <StatusMenuItem />
          <MenuSeparator />
          <MenuItem icon={SignOutGlyph} danger onSelect={() => void session.signOut()}>
            Выйти
          </MenuItem>
        </Menu>
      )}
    </>
  );
}
