import { memo } from "react";
import { typing } from "../../conversations/events/conversationActivity.ts";
import {
  avatarKindOf,
  conversationAvatarSrc,
  spaceAvatarSrc,
  userAvatarSrc,
} from "../../conversations/display/conversationAvatars.ts";
import { isOwnSpaceServiceChat } from "../../conversations/display/serviceChats.ts";
import {
  contactDisplayName,
  conversationSubtitle,
  conversationTitle,
} from "../../conversations/display/conversationTexts.ts";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import type { PinScope } from "../../conversations/list/sidebarFilterRules.ts";
import { mentionState } from "../../conversations/mentions/mentionState.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { formatConversationTime } from "../../core/dates/shortDateRules.ts";
import { classNames } from "../../look/classNames.ts";
import { BellOffGlyph, PinFillGlyph, ThreadGlyph } from "../../look/icons/glyphs.ts";
import type { Point } from "../../look/overlays/placement.ts";
import { TypingDots } from "../../look/status/TypingDots.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useSlice } from "../../runtime/context.ts";
import { BridgeBadge } from "../marks/BridgeBadge.tsx";
import { showsPinMark } from "../marks/pins.ts";
import { ConversationRowPreview } from "./ConversationRowPreview.tsx";
import { ConversationInlineBadgeGlyph, RowCallBadge, RowCounters, ServiceChips } from "./RowMarks.tsx";
import { usePeerPresence } from "./usePeerPresence.ts";
import "./ConversationRow.css";

export interface RowActions {
  onSelectConversation(chat: ConversationSummary): void;
  onOpenMenu(id: string, at: Point): void;
  onPrefetchConversation(id: string): void;
  onCancelPrefetchConversation(id: string): void;
}

interface RowContentProps {
  conversation: ConversationSummary;
  /** A header above already says who answers. */
  inSection: boolean;
  /** Turns yesterday's times into dates when the day changes. */
  today: number;
  me: UserFacts;
  pinScope: PinScope;
}

interface ConversationRowProps extends RowContentProps {
  active: boolean;
  actions: RowActions;
}

export const ConversationRow = memo(function ConversationRow({ active, actions, ...content }: ConversationRowProps) {
  const { conversation: chat } = content;
  const prefetch = () => actions.onPrefetchConversation(chat.id);
  const cancelPrefetch = () => actions.onCancelPrefetchConversation(chat.id);

  return (
    <button
      type="button"
      // The list lets Tab stop at one of them.
      tabIndex={-1}
      className={classNames("chatRow", Boolean(chat.unread_count) && !chat.muted && "chatRow-unread")}
      aria-current={active || undefined}
      // The opened chat's field takes the focus: pressing a row need not take it out of there first.
      onMouseDown={(event) => document.activeElement?.closest(".composer") && event.preventDefault()}
      onClick={() => actions.onSelectConversation(chat)}
      onContextMenu={(event) => {
        event.preventDefault();
        actions.onOpenMenu(chat.id, { x: event.clientX, y: event.clientY });
      }}
      onPointerEnter={prefetch}
      onPointerLeave={cancelPrefetch}
      onFocus={prefetch}
      onBlur={cancelPrefetch}
    >
      <RowContent {...content} />
    </button>
  );
});

/** Apart, because opening a chat changes two rows and nothing in them. */
const RowContent = memo(function RowContent(props: RowContentProps) {
  const { conversation: chat, inSection, me } = props;
  const presence = usePeerPresence(chat);
  const typistId = useSlice(
    typing,
    (state) => state.typingByConversation[chat.open_conversation_id || chat.id]?.userId,
  );
  const title = conversationTitle(chat, me);
  const isService = isOwnSpaceServiceChat(chat, me);
  return (
    <>
      <AvatarWithPresenceDot
        title={title}
        kind={avatarKindOf(chat, me)}
        src={conversationAvatarSrc(chat, me)}
        status={presence}
        loading="lazy"
      />
      {chat.discussion?.is_thread && <ThreadGlyph className="chatRowThread" label="Тред" />}
      <span className="chatRowBody">
        <RowHead {...props} title={title} />
        {isService && <ServiceChips chat={chat} userId={me.userId} inSection={inSection} />}
        {chat.type === "group" && !isService && !typistId && <AuthorLine chat={chat} me={me} />}
        <span className="chatRowFoot">
          {typistId ? (
            <TypingLine chat={chat} typistId={typistId} me={me} />
          ) : (
            <ConversationRowPreview
              conversation={chat}
              fallbackMeta={conversationSubtitle(chat, me, presence)}
              // A client's chat bears their name already.
              author={isService && authorOf(chat) !== title ? authorOf(chat) : ""}
            />
          )}
          <RowCallBadge chatId={chat.id} />
          <RowCounters chat={chat} />
        </span>
      </span>
    </>
  );
});

function RowHead({ conversation: chat, title, me, pinScope, today }: RowContentProps & { title: string }) {
  const inSpace = chat.type === "group" && Boolean(chat.space_id);
  const ownSpace = inSpace ? me.spaces.find((space) => space.id === chat.space_id) : undefined;
  const access = chat.has_external_members ? "external" : chat.space_group_visibility === "private" && "lock";
  const time = chat.last_message_at || chat.last_activity_at || undefined;
  return (
    <span className="chatRowHead">
      {inSpace && (
        <ConversationInlineBadgeGlyph
          badge={{ kind: "space", src: spaceAvatarSrc(chat, me) ?? (ownSpace && userAvatarSrc(ownSpace, me)) }}
        />
      )}
      <strong title={title}>{title}</strong>
      <BridgeBadge provider={chat.external_provider} compact />
      {showsPinMark(chat, pinScope) && <PinFillGlyph label="Закреплён" />}
      {chat.muted && <BellOffGlyph label="Чат без уведомлений" />}
      {ownSpace && access && <ConversationInlineBadgeGlyph badge={{ kind: access }} />}
      <time dateTime={time}>{formatConversationTime(time, today)}</time>
    </span>
  );
}

function AuthorLine({ chat, me }: { chat: ConversationSummary; me: UserFacts }) {
  const author = authorOf(chat);
  if (!author) return null;
  const src = conversationAvatarSrc({ ...chat, type: "dm", avatar_url: chat.last_message_sender_avatar_url }, me);
  return (
    <span className="chatRowAuthor">
      <Avatar title={author} kind="dm" src={src} loading="lazy" />
      <span>{author}</span>
    </span>
  );
}

function TypingLine({ chat, typistId, me }: { chat: ConversationSummary; typistId: string; me: UserFacts }) {
  const memberName = useSlice(mentionState, (state) => state.knownMembers.get(typistId)?.display_name);
  const name = contactDisplayName(me, typistId, memberName, undefined, "Кто-то");
  return (
    <span className="chatRowPreview chatRowPreview-typing">
      <TypingDots />
      <span>{chat.type === "dm" ? "печатает…" : `${name} печатает…`}</span>
    </span>
  );
}

function authorOf(chat: ConversationSummary): string {
  return chat.type === "group" ? (chat.last_message_sender_label ?? "").replace(/\s+/g, " ").trim() : "";
}
