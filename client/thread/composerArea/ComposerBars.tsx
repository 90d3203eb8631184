import { useEffect } from "react";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { formatMessageSender } from "../../conversations/display/conversationTexts.ts";
import { useOpenConversation } from "../../conversations/list/listViews.ts";
import { buildReplyPreview } from "../../conversations/messages/optimisticMessages.ts";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ClockGlyph, CloseGlyph, PencilGlyph } from "../../look/icons/glyphs.ts";
import { speak } from "../../look/status/speak.ts";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { replyPreviewText } from "../message/replyPreview.ts";
import { ScheduledTime } from "../scheduled/ScheduledTime.tsx";
import { AiButton } from "./ai/AiButton.tsx";
import type { ComposerFacts } from "./composerFacts.ts";
import "../message/quote.css";

// The bars above the field that say what the next send will be. Nothing leads the keys past them, so they also speak.

interface BarProps {
  onJumpToMessage(messageId: string): void;
}

export function ReplyBar({ target, onJumpToMessage }: BarProps & { target: Message }) {
  const { drafts } = useApp().do;
  const me = useUserFacts();
  const sender = formatMessageSender(target, useOpenConversation(), me);
  const text = replyPreviewText(buildReplyPreview(target));
  const label = `Ответ: ${sender} ${text}`;
  useEffect(() => speak(label), [label]);

  function cancel() {
    drafts.clearReplyTarget();
    drafts.focusComposer();
  }

  return (
    <div className="composerReply">
      <button
        type="button"
        className="quote"
        aria-label={label}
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

interface EditBarProps extends BarProps {
  facts: ComposerFacts;
  /** Null for a scheduled message, and while the edited one is not among the loaded ones. */
  message: Message | null;
  hasText: boolean;
}

export function EditBar({ facts, message, hasText, onJumpToMessage }: EditBarProps) {
  const { drafts } = useApp().do;
  const Mark = facts.isScheduled ? ClockGlyph : PencilGlyph;
  const title = facts.isScheduled ? "Редактирование запланированного сообщения" : "Редактирование сообщения";
  useEffect(() => speak(title), [title]);
  return (
    <div className="composerReply">
      <div className="composerEdit">
        <Mark size="small" />
        <strong>{title}</strong>
        {facts.isScheduled && <ScheduledTime conversationId={facts.conversationId} />}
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
      {hasText && <AiButton facts={facts} />}
      <IconButton icon={CloseGlyph} label="Отменить редактирование" title="Отмена" onClick={drafts.cancelMessageEdit} />
    </div>
  );
}
