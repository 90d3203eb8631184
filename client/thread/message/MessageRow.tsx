import { memo, type ReactNode } from "react";
import { BridgeBadge } from "../../chats/marks/BridgeBadge.tsx";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { classNames } from "../../look/classNames.ts";
import { AlertGlyph, CheckDoubleGlyph, CheckGlyph, ClockGlyph, ForwardGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationType } from "../../records/conversation.ts";
import { isConfirmedMessage, isSignedByChannel, type Message, type MessagePreview } from "../../records/message.ts";
import { SelectionMark } from "../selection/SelectionMark.tsx";
import { formatMessageTime } from "../timeline/messageTimeRules.ts";
import type { ShownRow } from "../timeline/Timeline.ts";
import type { MessageTimelineRow } from "../timeline/timelineRowsRules.ts";
import { contentKey, contentsOf } from "./contents.ts";
import { ReplyPreviewLine } from "./contents/fileContents.tsx";
import type { ContentPlace, MessageContent, RowSetting } from "./messageContent.ts";
import { Reactions } from "./Reactions.tsx";
import { replyPreviewText } from "./replyPreview.ts";
import "../../content/markdown/markdown.css";
import "./MessageRow.css";
import "./quote.css";

interface RowProps {
  shown: ShownRow;
  setting: RowSetting;
}

/** Written under the recap of a meeting, for clients that show only its file. */
const TRANSCRIPT_CAPTION = "Транскрибация конференции";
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
          setting.conversationType === "channel" && "messageRow-post",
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
        {setting.selecting && isConfirmedMessage(message) && <SelectionMark messageId={message.id} />}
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

export function MessageBubble({ shown: { row, text, replyPreview }, setting }: RowProps) {
  const { message, isOwn, senderLabel } = row;
  const { conversationType, currentUserId } = setting;
  // The past of another chat may bring people along into one of two.
  const showsSender =
    row.showSender && (conversationType !== "dm" || (!isOwn && Boolean(message.imported_from_provider)));
  const contents = contentsOf(message, setting, Boolean(text));
  const at = (place: ContentPlace) => contents.filter((content) => content.place === place);
  const [above, body, below] = [at("aboveText"), at("body").slice(0, 1), at("belowText")];
  const showsText = Boolean(text) && body.length === 0;
  const last = below.at(-1) ?? (showsText ? "text" : (body[0] ?? above.at(-1)));
  const lastTakesFoot = conversationType !== "channel" && (last === "text" || last?.takesFoot);
  const footPlace = message.reactions?.length ? "reactions" : lastTakesFoot ? last : "end";
  const foot: ReactNode = bubbleFoot(row, conversationType, draw(at("inFoot")));
  const variants = [...above, ...body, ...below].map((content) => content.bubbleClass);

  function draw(some: readonly MessageContent[]): ReactNode {
    return some.map((content) => (
      <content.View
        key={contentKey(content)}
        message={message}
        setting={setting}
        senderLabel={senderLabel}
        text={text}
        foot={content === footPlace && foot}
      />
    ));
  }

  const bubble = (
    <div
      className={classNames(`bubble bubble-${row.position}`, isOwn && "bubble-own", ...variants)}
      // The eye tells by the side and the neighbours who wrote.
      role={showsSender ? undefined : "group"}
      aria-label={showsSender ? undefined : senderLabel}
      data-author={(isOwn && message.sender_label) || senderLabel}
    >
      {showsSender && (
        <div className="bubbleSender" data-tone={avatarTone(senderLabel, "dm")}>
          {isOwn || !message.sender_id || isSignedByChannel(message) ? (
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
          Переслано от{" "}
          <strong>{authorOf(message.forward_preview, currentUserId, "пользователя", setting.contacts)}</strong>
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
          {replyPreview.sender_id === currentUserId && !isOwn ? (
            <strong>Ответ вам</strong>
          ) : (
            <strong>
              <span>Ответ на</span> {authorOf(replyPreview, currentUserId, "сообщение", setting.contacts)}
            </strong>
          )}
          {replyPreview.withFiles ? (
            <ReplyPreviewLine replyTarget={replyPreview.withFiles} accessToken={setting.assetToken} />
          ) : (
            <span>{replyPreviewText(replyPreview)}</span>
          )}
        </button>
      )}
      {draw(above)}
      {draw(body)}
      {showsText && (
        <div
          className={classNames(
            "bubbleText messageMarkdown",
            message.body === TRANSCRIPT_CAPTION && "transcriptCaption",
          )}
          data-selection-text
        >
          {text}
          {footPlace === "text" && foot}
        </div>
      )}
      {draw(below)}
      {footPlace === "reactions" && (
        <Reactions reactions={message.reactions ?? []} setting={setting}>
          {foot}
        </Reactions>
      )}
      {footPlace === "end" && foot}
      {draw(at("belowFoot"))}
    </div>
  );
  return (
    <>
      {bubble}
      {draw(at("underBubble"))}
    </>
  );
}

function bubbleFoot(
  { message, isOwn }: MessageTimelineRow,
  conversationType: ConversationType,
  marks: ReactNode,
): ReactNode {
  const status = isOwn || message.sender_is_virtual ? message.delivery_status : undefined;
  const Mark = status && status !== "failed" && (DELIVERY_GLYPHS[status] ?? CheckGlyph);
  return (
    <span className={status === "read" ? "bubbleFoot bubbleFoot-read" : "bubbleFoot"} data-selection-ignore>
      {marks}
      {message.imported_from_provider === "telegram" && <span title="Импортировано из Telegram">Telegram</span>}
      {message.edited_at && <span>изменено</span>}
      <time dateTime={message.created_at}>{formatMessageTime(message.created_at)}</time>
      {Mark && <Mark label={deliveryLabel(message, isOwn, conversationType === "group")} />}
    </span>
  );
}

function authorOf(
  preview: MessagePreview,
  currentUserId: string,
  unknown: string,
  contacts: RowSetting["contacts"] = {},
): string {
  const name = contacts[preview.sender_id ?? ""]?.display_name || preview.sender_label;
  return preview.sender_id === currentUserId ? "себя" : name || unknown;
}

/** What the delivery mark of a message says. */
function deliveryLabel(message: Message, isOwn: boolean, inGroup: boolean): string {
  const status = message.delivery_status;
  if (status === "failed") return isOwn ? "Не отправлено" : "Поток ответа прерван";
  if (status === "pending") return "Отправляется";
  if (isOwn && inGroup) return `Прочитано ${message.read_by_count ?? 0} из ${message.read_recipient_count ?? 0}`;
  return status === "read" ? "Прочитано" : "Отправлено";
}
