import { useState } from "react";
import { IconButton } from "../../look/controls/IconButton.tsx";
import {
  ArrowLeftGlyph,
  ArrowRightGlyph,
  CloseGlyph,
  MoreGlyph,
  RefreshGlyph,
  TrashGlyph,
} from "../../look/icons/glyphs.ts";
import { Menu, MenuItem, MenuSeparator } from "../../look/overlays/Menu.tsx";
import { attachmentName } from "./attachmentName.ts";
import type { Album } from "./useAlbum.ts";

interface AlbumMenuProps {
  files: readonly File[];
  album: Album;
  locked: boolean;
  /** Absent while there is nothing to reset. */
  onReset?: () => void;
  /** Absent for the one picture of a sent message, which is neither moved nor removed here. */
  onDiscard?: () => void;
}

const LABEL = "Дополнительные действия";

export function AlbumMenu({ files, album, locked, onReset, onDiscard }: AlbumMenuProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const { attachment } = album;
  const index = files.indexOf(attachment);

  return (
    <>
      <IconButton
        icon={MoreGlyph}
        label={LABEL}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      />
      {anchor && (
        <Menu className="albumMenu" anchor={anchor} align="end" label={LABEL} onClose={() => setAnchor(null)}>
          {onDiscard && (
            <>
              <div role="group" aria-label="Действия с выбранным вложением">
                {files.length > 1 && (
                  <>
                    <MenuItem
                      icon={ArrowLeftGlyph}
                      disabled={locked || index === 0}
                      onSelect={() => album.move(attachment, index - 1)}
                    >
                      Переместить раньше
                    </MenuItem>
                    <MenuItem
                      icon={ArrowRightGlyph}
                      disabled={locked || index === files.length - 1}
                      onSelect={() => album.move(attachment, index + 1)}
                    >
                      Переместить позже
                    </MenuItem>
                  </>
                )}
                <MenuItem
                  icon={CloseGlyph}
                  aria-label={`Убрать ${attachmentName(attachment)}`}
                  disabled={locked}
                  onSelect={() => album.remove(attachment)}
                >
                  Убрать выбранное вложение
                </MenuItem>
              </div>
              <MenuSeparator />
            </>
          )}
          <MenuItem icon={RefreshGlyph} disabled={locked || !onReset} onSelect={() => onReset?.()}>
            Сбросить правки
          </MenuItem>
          {onDiscard && (
            <>
              <MenuItem icon={TrashGlyph} danger disabled={locked} onSelect={onDiscard}>
                Удалить вложения
              </MenuItem>
              <p>Закрытие окна сохранит черновик.</p>
            </>
          )}
        </Menu>
      )}
    </>
  );
}
