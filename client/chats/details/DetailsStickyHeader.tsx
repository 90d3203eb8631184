import { Avatar } from "../../core/avatars/Avatar.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph } from "../../look/icons/glyphs.ts";
import "./DetailsStickyHeader.css";

interface DetailsStickyHeaderProps {
  visible: boolean;
  title: string;
  subtitle: string;
  kind: string;
  avatarSrc?: string;
  action: string;
  disabled?: boolean;
  onBack: () => void;
  onTop: () => void;
  onAction: () => void;
}

/** Stands in for a hero that has scrolled away. It takes no room, so the page does not jump when it comes. */
export function DetailsStickyHeader(props: DetailsStickyHeaderProps) {
  const { visible, title, subtitle, kind, avatarSrc, action, disabled, onBack, onTop, onAction } = props;
  return (
    <div className="compactSlot">
      {visible && (
        <div className="compactHeader" role="group" aria-label="Краткая информация">
          <IconButton icon={ArrowLeftGlyph} label="Назад к чату" onClick={onBack} />
          <button type="button" className="compactIdentity" aria-label={`Полная информация: ${title}`} onClick={onTop}>
            <Avatar title={title} kind={kind} src={avatarSrc} />
            <span>
              <strong>{title}</strong>
              <small>{subtitle}</small>
            </span>
          </button>
          <Button variant="primary" size="small" disabled={disabled} onClick={onAction}>
            {action}
          </Button>
        </div>
      )}
    </div>
  );
}
