import { useEffect, useState } from "react";
import type { AddedChatItems, ChatPlace } from "../../chats/menu/addedItems.ts";
import { apiListChatImports } from "../../core/endpoints/chatImports.ts";
import { DownloadGlyph, RefreshGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem, SubmenuTrigger } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";

type Check = "loading" | "available" | "empty" | "error";

const WHY_NOT: Partial<Record<Check, string>> = {
  loading: "Проверяем импорты этого чата…",
  empty: "В этом чате нет импортов, доступных для отката за последние 5 дней",
  error: "Не удалось проверить импорты. Откройте меню ещё раз.",
};

/** A direct chat has them in the menu of its header, a group on its page. */
export const importMenuItems: AddedChatItems = {
  isOffered: ({ chat, place }) =>
    place === "page"
      ? chat.type === "group" && !chat.management_only && !chat.discussion
      : place === "header" && chat.type === "dm",
  Items: (place) => (place.place === "page" ? <GroupItems {...place} /> : <DirectItems {...place} />),
};

function DirectItems({ conversationId }: ChatPlace) {
  const { imports } = useApp().do;
  const check = useRollbackCheck(conversationId);
  return (
    <SubmenuTrigger icon={DownloadGlyph} label="Импорт из Telegram">
      <MenuItem
        icon={DownloadGlyph}
        onSelect={() => void imports.startTelegramImport({ kind: "conversation", conversationId })}
      >
        Импортировать историю…
      </MenuItem>
      <MenuItem
        icon={RefreshGlyph}
        title={WHY_NOT[check]}
        disabled={check !== "available"}
        onSelect={() => void imports.listRollbackableTelegramImports(conversationId)}
      >
        Откатить импорт…
      </MenuItem>
    </SubmenuTrigger>
  );
}

function GroupItems({ conversationId }: ChatPlace) {
  const { imports } = useApp().do;
  const check = useRollbackCheck(conversationId);
  return (
    <>
      <MenuItem
        icon={DownloadGlyph}
        onSelect={() => void imports.startTelegramImport({ kind: "conversation", conversationId })}
      >
        Импорт из Telegram
      </MenuItem>
      {check === "available" && (
        <MenuItem icon={RefreshGlyph} onSelect={() => void imports.listRollbackableTelegramImports(conversationId)}>
          Откатить импорт Telegram
        </MenuItem>
      )}
    </>
  );
}

/** Asked anew by every menu. */
function useRollbackCheck(conversationId: string): Check {
  const app = useApp();
  const [check, setCheck] = useState<Check>("loading");
  useEffect(() => {
    let wanted = true;
    const settle = (outcome: Check) => wanted && setCheck(outcome);
    const login = currentLogin(app);
    if (!login) return;
    apiListChatImports(login.accessToken, conversationId).then(
      ({ imports = [] }) => settle(imports.length > 0 ? "available" : "empty"),
      () => settle("error"),
    );
    return () => void (wanted = false);
  }, [app, conversationId]);
  return check;
}
