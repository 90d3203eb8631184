import { type MouseEvent, useState } from "react";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import type { Point } from "../../look/overlays/placement.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useOwnPresence } from "../../session/availability/ownStatus.ts";
import { useOwnIdentity } from "../../session/useOwnIdentity.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { profileMenuPosition } from "./profileMenuPosition.ts";
import { RailButton } from "./RailButton.tsx";

const ProfileMenu = lazyMenu(async () => (await import("./ProfileMenu.tsx")).ProfileMenu);

/** A press opens the own profile; a context click, the menu with the status and the way out. */
export function ProfileButton({ wide }: { wide: boolean }) {
  const app = useApp();
  const { ownProfile } = app.do;
  const { displayName, photoSrc } = useOwnIdentity();
  const presence = useOwnPresence();
  const isOpen = useSlice(navigation, (place) => place.detailsPanel?.type === "profile");
  const [menuPosition, setMenuPosition] = useState<Point | null>(null);

  function openProfileMenu(event: MouseEvent<HTMLElement>) {
    event.preventDefault();
    app.do.navigation.closeSidePanels();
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
      {menuPosition && <ProfileMenu position={menuPosition} onClose={() => setMenuPosition(null)} />}
    </>
  );
}
