import { memo, type ReactNode } from "react";
import { BridgeBadge } from "../../chats/marks/BridgeBadge.tsx";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLook.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { classNames } from "../../look/classNames.ts";
import { AlertGlyph, CheckDoubleGlyph, CheckGlyph, ClockGlyph, ForwardGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationType } from "../../records/conversation.ts";
import type { MessagePreview } from "../../records/message.ts";
import { formatMessageTime } from "../timeline/messageTime.ts";
import type { ShownRow } from "../timeline/Timeline.ts";
import type { MessageTimelineRow } from "../timeline/timelineRows.ts";
import { AssistantSteps } from "./AssistantSteps.tsx";
import { deliveryLabel } from "./deliveryStatus.ts";
import { hasPayload, MessagePayload } from "./MessagePayload.tsx";
import { Reactions } from "./Reactions.tsx";
import { replyPreviewText } from "./replyPreview.ts";
import "../../content/markdown/markdown.css";
import "./MessageRow.css";
import "./quote.css";

/** What is the same for all rows of a chat. */
export interface RowSetting {
  readonly conversationType: ConversationType;
  readonly currentUserId: string;
  readonly assetToken: string;
}

interface RowProps {
  shown: ShownRow;
  setting: RowSetting;
}

const DELIVERY_GLYPHS = { pending: ClockGlyph, sent: CheckGlyph, read: CheckDoubleGlyph };

/**
 * Thousands of these may be on the page, so a row has no state, no hooks and no handlers: its controls carry
 * `data-` marks, and the list listens for all of them.
 */
export const MessageRow = memo(function MessageRow({ shown, setting }: RowProps) {
  const { row } = shown;
  const { message, isOwn, position } = row;
  const besideAvatar = setting.conversationType === "group" && !isOwn;
  return (
    <>
      {row.dayLabel && (
        <div className="dayDivider">
          <span>{row.dayLabel}</span>
        </div>
      )}
      {row.startsUnread && (
        <div className="unreadDivider">
          <span>Непрочитанные сообщения</span>
        </div>
      )}
      <div
        className={classNames(
          "messageRow",
          isOwn && "messageRow-own",
          row.breakBefore && "messageRow-groupStart",
          besideAvatar && "messageRow-besideAvatar",
        )}
        data-message-id={message.id}
        data-message-time={message.created_at}
      >
        {besideAvatar && (position === "single" || position === "last") && (
          <button
            type="button"
            className="messageAvatar"
            aria-label={`Открыть профиль ${row.senderLabel}`}
            data-sender={message.sender_id}
          >
            <Avatar
              kind="dm"
              title={row.senderLabel}
              src={mediaUrl(message.sender_avatar_url, setting.assetToken) || message.sender_avatar_url}
            />
          </button>
        )}
        <MessageBubble shown={shown} setting={setting} />
        {message.delivery_status === "failed" && (
          <div className="bubbleFailed" role="status">
            <span>
              <AlertGlyph />
              {deliveryLabel(message, isOwn, false)}
            </span>
            {isOwn && (
              <button type="button" className="fullTarget" data-resend>
                Повторить
              </button>
            )}
          </div>
        )}
      </div>
    </>
  );
});

function MessageBubble({ shown: { row, text, replyPreview }, setting }: RowProps) {
  const { message, isOwn, senderLabel } = row;
  const { conversationType, currentUserId } = setting;
  const showsSender = row.showSender && conversationType !== "dm";
  const withPayload = hasPayload(message, Boolean(text));
  const foot = bubbleFoot(row, conversationType);
  const footPlace = message.reactions?.length
    ? "reactions"
    : text && !withPayload && conversationType !== "channel"
      ? "text"
      : "end";
  return (
    <div className={classNames(`bubble bubble-${row.position}`, isOwn && "bubble-own")}>
      {showsSender && (
        <div className="bubbleSender" data-tone={avatarTone(senderLabel, "dm")}>
          {isOwn || !message.sender_id ? (
            senderLabel
          ) : (
            <button type="button" data-sender={message.sender_id}>
              {senderLabel}
            </button>
          )}
          {message.sender_external_provider && <BridgeBadge provider={message.sender_external_provider} compact />}
        </div>
      )}
      {message.forward_preview && (
        <p className="forwardedFrom">
          <ForwardGlyph />
          Переслано от <strong>{authorOf(message.forward_preview, currentUserId, "пользователя")}</strong>
        </p>
      )}
      {replyPreview && (
        <button
          type="button"
          className="quote"
          data-tone={avatarTone(replyPreview.sender_label ?? "", "dm")}
          data-citation-source={replyPreview.message_id}
          disabled={replyPreview.unavailable}
        >
          <strong>
            <span>Ответ на</span> {authorOf(replyPreview, currentUserId, "сообщение")}
          </strong>
          <span>{replyPreviewText(replyPreview)}</span>
        </button>
      )}
      {message.parts && (
        <AssistantSteps parts={message.parts} running={message.delivery_status === "pending" && !text} />
      )}
      {text && (
        <div className="bubbleText messageMarkdown" data-selection-text>
          {text}
          {footPlace === "text" && foot}
        </div>
      )}
      {withPayload && <MessagePayload message={message} hasText={Boolean(text)} />}
      {footPlace === "reactions" && (
        <Reactions reactions={message.reactions ?? []} assetToken={setting.assetToken}>
          {foot}
        </Reactions>
      )}
      {footPlace === "end" && foot}
    </div>
  );
}

function bubbleFoot({ message, isOwn }: MessageTimelineRow, conversationType: ConversationType): ReactNode {
  const status = isOwn || message.sender_is_virtual ? message.delivery_status : undefined;
  const Mark = status && status !== "failed" && (DELIVERY_GLYPHS[status] ?? CheckGlyph);
  return (
    <span className={status === "read" ? "bubbleFoot bubbleFoot-read" : "bubbleFoot"} data-selection-ignore>
      {message.imported_from_provider === "telegram" && <span title="Импортировано из Telegram">Telegram</span>}
      {message.edited_at && <span>изменено</span>}
      <time dateTime={message.created_at}>{formatMessageTime(message.created_at)}</time>
      {Mark && <Mark label={deliveryLabel(message, isOwn, conversationType === "group")} />}
    </span>
  );
}

function authorOf(preview: MessagePreview, currentUserId: string, unknown: string): string {
  return preview.sender_id === currentUserId ? "себя" : preview.sender_label || unknown;
}
