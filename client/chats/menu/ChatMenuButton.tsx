import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { MoreGlyph } from "../../look/icons/glyphs.ts";
import { useMenuButton } from "../../look/overlays/useMenuButton.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

export const ChatMenu = lazyMenu(async () => (await import("./ConversationActionsMenu.tsx")).ConversationActionsMenu);

/** For the chat's header. Give it the chat's id as its key, so that another chat closes the menu. */
export function ChatMenuButton({ chat }: { chat: ConversationSummary }) {
  const { button, menu } = useMenuButton();
  if (chat.discussion && !chat.capabilities?.can_rename) return null;
  return (
    <>
      <IconButton icon={MoreGlyph} label="Действия чата" {...button} />
      {menu && <ChatMenu chat={chat} place="header" {...menu} />}
    </>
  );
}
