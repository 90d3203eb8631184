import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowDownGlyph, MentionGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";

interface NavigationBadgesProps {
  awayFromEnd: boolean;
  unreadCount: number;
  mentionCount: number;
  onJumpToBottom: () => void;
  onJumpToMention: () => void;
}

export function NavigationBadges({
  awayFromEnd,
  unreadCount,
  mentionCount,
  onJumpToBottom,
  onJumpToMention,
}: NavigationBadgesProps) {
  return (
    <div className="threadBadges">
      {mentionCount > 0 && (
        <IconButton
          icon={MentionGlyph}
          label={`К упоминанию, непрочитанных: ${mentionCount}`}
          onClick={onJumpToMention}
        >
          <Badge variant="mention">{mentionCount}</Badge>
        </IconButton>
      )}
      {(awayFromEnd || unreadCount > 0) && (
        <IconButton icon={ArrowDownGlyph} label="К последним сообщениям" onClick={onJumpToBottom}>
          {unreadCount > 0 && <Badge>{unreadCount}</Badge>}
        </IconButton>
      )}
    </div>
  );
}
