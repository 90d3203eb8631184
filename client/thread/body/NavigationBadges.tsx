import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowDownGlyph, MentionGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";

interface NavigationBadgesProps {
  awayFromEnd: boolean;
  unreadCount: number;
  mentionCount: number;
  onJumpToBottom: () => void;
  onJumpToMention: () => void;
  onPassFocus: () => void;
}

export function NavigationBadges({
  awayFromEnd,
  unreadCount,
  mentionCount,
  onJumpToBottom,
  onJumpToMention,
  onPassFocus,
}: NavigationBadgesProps) {
  return (
    // These buttons go away when they have done their work, and would take the focus with them.
    <div
      className="threadBadges"
      onMouseDown={(event) => event.preventDefault()}
      onClick={({ currentTarget }) => currentTarget.contains(document.activeElement) && onPassFocus()}
    >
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
        <IconButton
          icon={ArrowDownGlyph}
          label="К последним сообщениям"
          // The second half of a double click would lead on from the first unread message to the end, and read all.
          onClick={({ detail }) => detail !== 2 && onJumpToBottom()}
        >
          {unreadCount > 0 && <Badge>{unreadCount}</Badge>}
        </IconButton>
      )}
    </div>
  );
}
