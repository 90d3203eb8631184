import { useState } from "react";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { BanGlyph, FlagGlyph, MoreGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";

export function ContactProfileMenu({ onReport, onBlock }: { onReport: () => void; onBlock: () => void }) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  return (
    <>
      <IconButton
        icon={MoreGlyph}
        label="Другие действия с контактом"
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      />
      {anchor && (
        <Menu anchor={anchor} label="Действия с контактом" align="end" onClose={() => setAnchor(null)}>
          <MenuItem icon={FlagGlyph} onSelect={onReport}>
            Пожаловаться
          </MenuItem>
          <MenuItem icon={BanGlyph} danger onSelect={onBlock}>
            Заблокировать
          </MenuItem>
        </Menu>
      )}
    </>
  );
}
