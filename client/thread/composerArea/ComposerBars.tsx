import type { ReactNode } from "react";
import { useViewer } from "../../conversations/display/viewer.ts";
import { formatMessageSender } from "../../conversations/display/conversationTexts.ts";
import { useOpenConversation } from "../../conversations/list/listViews.ts";
import { buildReplyPreview } from "../../conversations/messages/optimisticMessages.ts";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph, PencilGlyph } from "../../look/icons/firstGlyphs.ts";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { replyPreviewText } from "../message/replyPreview.ts";
import "../message/quote.css";

// The bars above the field that say what the next send will be.

interface BarProps {
  onJumpToMessage(messageId: string): void;
}

export function ReplyBar({ target, onJumpToMessage }: BarProps & { target: Message }) {
  const { drafts } = useApp().do;
  const viewer = useViewer();
  const sender = formatMessageSender(target, useOpenConversation(), viewer);
  const text = replyPreviewText(buildReplyPreview(target));

  function cancel() {
    drafts.clearReplyTarget();
    drafts.focusComposer();
  }

  return (
    <div className="composerReply">
      <button
        type="button"
        className="quote"
        aria-label={`Ответ: ${sender} ${text}`}
        data-tone={avatarTone(target.sender_label ?? sender, "dm")}
        onClick={() => onJumpToMessage(target.id)}
      >
        <strong>{sender}</strong>
        <span>{text}</span>
      </button>
      <IconButton icon={CloseGlyph} label="Отменить ответ" onClick={cancel} />
    </div>
  );
}

/** `message` is null while the edited message is not among the loaded ones. */
export function EditBar({
  message,
  onJumpToMessage,
  children,
}: BarProps & { message: Message | null; children: ReactNode }) {
  const { drafts } = useApp().do;
  return (
    <div className="composerReply">
      <div className="composerEdit">
        <PencilGlyph size="small" />
        <strong>Редактирование сообщения</strong>
        {message && (
          <TextButton
            aria-label="Перейти к исходному сообщению"
            title="Перейти к исходному сообщению"
            onClick={() => onJumpToMessage(message.id)}
          >
            К сообщению
          </TextButton>
        )}
      </div>
      {children}
      <IconButton icon={CloseGlyph} label="Отменить редактирование" title="Отмена" onClick={drafts.cancelMessageEdit} />
    </div>
  );
}
