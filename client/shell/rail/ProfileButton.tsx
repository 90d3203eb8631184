import { useState } from "react";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { SignOutGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { realtimeLink } from "../realtime/realtimeLink.ts";
import { RailButton } from "./RailButton.tsx";

export function ProfileButton({ wide }: { wide: boolean }) {
  const app = useApp();
  const session = useSlice(sessionState, (state) => state.session);
  const online = useSlice(realtimeLink, (link) => link.realtimeState === "connected");
  const [menuAnchor, setMenuAnchor] = useState<Element | null>(null);
  if (!session) return null;
  const { user, accessToken } = session;
  return (
    <>
      <RailButton
        className="railProfileButton"
        aria-label="Открыть профиль"
        aria-haspopup="menu"
        aria-expanded={menuAnchor !== null}
        wide={wide}
        label="Профиль"
        caption=""
        picture={
          <AvatarWithPresenceDot
            title={user.display_name || user.phone_last4 || "Пользователь"}
            src={user.avatar_url && mediaUrl(user.avatar_url, accessToken)}
            status={{ kind: "available", online }}
          />
        }
        onClick={(event) => setMenuAnchor(menuAnchor ? null : event.currentTarget)}
      />
      {menuAnchor && (
        <Menu anchor={menuAnchor} label="Меню профиля" side="right" align="end" onClose={() => setMenuAnchor(null)}>
          <MenuItem icon={SignOutGlyph} danger onSelect={() => void app.do.session.signOut()}>
            Выйти
          </MenuItem>
        </Menu>
      )}
    </>
  );
}
