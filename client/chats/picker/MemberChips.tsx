import { Avatar } from "../../core/avatars/Avatar.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import type { PickedMember } from "./memberSelection.ts";
import "./MemberChips.css";

interface MemberChipsProps {
  members: readonly PickedMember[];
  /** Makes each chip a button. */
  onRemove?: (member: PickedMember) => void;
}

export function MemberChips({ members, onRemove }: MemberChipsProps) {
  return (
    <ul className="memberChips" aria-label="Выбранные участники">
      {members.map((member) => {
        const face = (
          <>
            <Avatar kind="dm" title={member.label} src={member.avatarSrc} />
            <span>{member.label}</span>
          </>
        );
        return (
          <li key={member.id}>
            {onRemove ? (
              <button
                type="button"
                className="memberChip"
                aria-label={`Убрать: ${member.label}`}
                onClick={() => onRemove(member)}
              >
                {face}
                <CloseGlyph size="small" />
              </button>
            ) : (
              <span className="memberChip">{face}</span>
            )}
          </li>
        );
      })}
    </ul>
  );
}
