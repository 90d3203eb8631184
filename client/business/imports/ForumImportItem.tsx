import type { SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import { DownloadGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";

export function ForumImportItem({ folder: { id: folderId, spaceId } }: { folder: SpaceChatFolder }) {
  const { imports } = useApp().do;
  return (
    <MenuItem
      icon={DownloadGlyph}
      onSelect={() => void imports.startTelegramImport({ kind: "forum", spaceId, folderId })}
    >
      Импорт форума Telegram
    </MenuItem>
  );
}
