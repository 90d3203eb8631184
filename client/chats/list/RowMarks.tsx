import { callSigns } from "../../calls/state/callState.ts";
import { failedSends } from "../../conversations/sending/outbox.ts";
import { usePicture } from "../../core/avatars/usePicture.ts";
import { classNames } from "../../look/classNames.ts";
import { AlertGlyph, ArrowUpRightGlyph, LockGlyph, SpaceGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useSlice } from "../../runtime/context.ts";
import { responsibilityOf, serviceQueueLabel, serviceResponsibleLabel } from "./responsibilityRules.ts";

interface InlineBadge {
  kind: "lock" | "external" | "space";
  src?: string;
}

export function ConversationInlineBadgeGlyph({ badge: { kind, src } }: { badge: InlineBadge }) {
  const picture = usePicture(src);
  if (kind === "lock") return <LockGlyph />;
  if (kind === "external") return <ArrowUpRightGlyph />;
  if (!picture.src) return <SpaceGlyph className="chatRowSpace" />;
  return <img {...picture} className="chatRowSpace" alt="" draggable={false} />;
}

export function ServiceChips({
  chat,
  userId,
  inSection,
}: {
  chat: ConversationSummary;
  userId: string;
  inSection: boolean;
}) {
  const responsibility = responsibilityOf(chat, userId);
  return (
    <span className="chatRowChips">
      <Chip data-sla={chat.service_state?.worst_sla_state || "none"}>
        <span>{serviceQueueLabel(chat)}</span>
      </Chip>
      {(!inSection || responsibility === "others") && (
        <Chip className={classNames(responsibility === "unassigned" && "chatRowUnassigned")}>
          <span>{serviceResponsibleLabel(chat, userId)}</span>
        </Chip>
      )}
    </span>
  );
}

export function RowCallBadge({ chatId }: { chatId: string }) {
  const call = useSlice(callSigns, (signs) => signs.callStateByConversation[chatId]);
  if (!call) return null;
  const ringing = call.incoming ? "Входящий звонок" : "Идёт вызов";
  return (
    <Chip className="chatRowCall" variant={call.incoming ? "warning" : "accent"}>
      {call.status === "ringing" ? ringing : "Идёт звонок"}
    </Chip>
  );
}

export function RowCounters({ chat }: { chat: ConversationSummary }) {
  const { latest_unseen_reaction: reaction, unread_count: unread = 0, unread_mentions_count: mentions = 0 } = chat;
  const hasUnsent = useSlice(failedSends, ({ latest }) => (chat.open_conversation_id || chat.id) in latest);
  if (!hasUnsent && !chat.has_unread_mentions && !reaction && unread <= 0) return null;
  const reactionName = `Новая реакция ${reaction?.emoji}`;
  return (
    <span className="chatRowMarks">
      {hasUnsent && <AlertGlyph size="small" label="Есть неотправленное" />}
      {chat.has_unread_mentions && (
        <Badge variant="mention" role="img" aria-label={`Упоминаний: ${mentions || 1}`}>
          @{mentions > 1 && mentions}
        </Badge>
      )}
      {reaction && (
        <span
          className="chatRowReaction"
          role="img"
          aria-label={reactionName}
          title={reaction.actor_display_name ? `${reaction.actor_display_name}: ${reaction.emoji}` : reactionName}
        >
          {reaction.emoji}
        </span>
      )}
      {unread > 0 && (
        <Badge variant={chat.muted ? "muted" : undefined} role="img" aria-label={`Непрочитанных: ${unread}`}>
          {unread}
        </Badge>
      )}
    </span>
  );
}
