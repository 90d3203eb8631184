import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { ChannelGlyph, ComposeGlyph, PeopleGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import type { Space } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";

interface SidebarCreateMenuProps {
  /** The one that the list is narrowed to. Channels exist only inside a space. */
  space: Space | undefined;
  anchor: Element;
  onClose(): void;
}

export function SidebarCreateMenu({ space, ...menu }: SidebarCreateMenuProps) {
  const { newChat, groupCreation } = useApp().do;
  return (
    <Menu label="Создать чат" align="end" {...menu}>
      <MenuItem icon={ComposeGlyph} onSelect={() => newChat.openNewChat()}>
        Новый чат
      </MenuItem>
      <MenuItem icon={PeopleGlyph} onSelect={() => groupCreation.startGroupCreation(false)}>
        {space ? `Группа в пространстве ${space.title}` : "Группа"}
      </MenuItem>
      {CHANNELS_ENABLED && space && (
        <MenuItem icon={ChannelGlyph} onSelect={() => groupCreation.startGroupCreation(true)}>
          Канал в пространстве {space.title}
        </MenuItem>
      )}
    </Menu>
  );
}
