import type { PendingForwardDraft } from "../../conversations/drafts/composerState.ts";
import { buildReplyPreview } from "../../conversations/messages/optimisticMessages.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph, ForwardGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import { currentUserId } from "../../session/login.ts";
import { replyPreviewText } from "../message/replyPreview.ts";
import "./ForwardCard.css";

const SHOWN_MESSAGES = 3;

interface ForwardCardProps {
  chatId: string;
  draft: PendingForwardDraft;
}

export function ForwardCard({ chatId, draft: { messages, sending, error, isBehind } }: ForwardCardProps) {
  const app = useApp();

  return (
    <div className="forwardCard" role="status" aria-label="Подготовка пересылки">
      <div className="composerReply">
        <div className="composerEdit">
          <ForwardGlyph size="small" />
          <strong>{messages.length === 1 ? "Пересылаем сообщение" : `Пересылаем сообщений: ${messages.length}`}</strong>
        </div>
        {isBehind && !sending && (
          <TextButton onClick={() => void app.do.forwarding.resumePendingForward(chatId)}>Открыть</TextButton>
        )}
        <IconButton
          icon={CloseGlyph}
          label="Отменить пересылку"
          disabled={sending}
          onClick={() => void app.do.forwarding.cancelPendingForward(chatId)}
        />
      </div>
      <ul>
        {messages
          .slice(0, SHOWN_MESSAGES)
          .map(buildReplyPreview)
          .map((preview) => (
            <li key={preview.message_id}>
              <strong>{preview.sender_id === currentUserId(app) ? "Вы" : preview.sender_label || "Сообщение"}</strong>{" "}
              {replyPreviewText(preview)}
            </li>
          ))}
        {messages.length > SHOWN_MESSAGES && <li>Ещё {messages.length - SHOWN_MESSAGES}</li>}
      </ul>
      {error && <FieldError>{error}</FieldError>}
    </div>
  );
}
