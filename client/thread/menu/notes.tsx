import { canChangeMemo, memoNavigationItems } from "../../chats/memo/memoRules.ts";
import { isMemoAvailable, memos } from "../../chats/memo/memoState.ts";
import type { MemoSource } from "../../chats/memo/memoHandlers.ts";
import { messageText } from "../../core/messageText/messageText.ts";
import { DocumentGlyph, PlusGlyph, SparkleGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem, SubmenuTrigger } from "../../look/overlays/Menu.tsx";
import type { MemoEnrichTarget } from "../../records/memo.ts";
import { isConfirmedMessage } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { MessageFacts, MessageMenuView } from "./messageFacts.ts";

export const notes: MessageMenuView = {
  isOffered: ({ message, activeConversation }) => isConfirmedMessage(message) && canChangeMemo(activeConversation),
  Item: ({ facts }) => (
    <>
      <NotesSubmenu facts={facts} mode="ai" />
      <NotesSubmenu facts={facts} mode="direct" />
    </>
  ),
};

function NotesSubmenu({ facts, mode }: { facts: MessageFacts; mode: MemoSource["mode"] }) {
  const app = useApp();
  const { message, messageId, selectedText, activeConversation, threadConversationId: conversationId } = facts;
  const markdown = useSlice(memos, ({ byChat }) => byChat[conversationId]?.memo?.markdown ?? "");
  const sections = memoNavigationItems(markdown).filter(({ sectionTitle }) => mode === "ai" || sectionTitle);
  const source = { conversationId, messageIds: [messageId], selectedText, mode };

  async function add(target: MemoEnrichTarget, sectionTitle: string | undefined) {
    app.do.status.setErrorText(await app.do.memo.appendMessagesToMemo(source, target, sectionTitle));
  }

  return (
    <SubmenuTrigger
      icon={mode === "ai" ? SparkleGlyph : DocumentGlyph}
      label={mode === "ai" ? "Добавить в заметки с помощью AI" : "Добавить в заметки"}
      disabled={!message || !messageText(message).trim() || !isMemoAvailable(app, activeConversation)}
    >
      {sections.map(({ label, target, sectionTitle }) => (
        <MenuItem key={label} onSelect={() => void add(target, sectionTitle)}>
          {label}
        </MenuItem>
      ))}
      <MenuItem icon={PlusGlyph} onSelect={() => app.do.navigation.showDialog({ type: "new-memo-section", source })}>
        Новый раздел…
      </MenuItem>
    </SubmenuTrigger>
  );
}
