import { Button } from "../../../look/controls/Button.tsx";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import "./InvitationBanner.css";

interface InvitationBannerProps {
  icon: Glyph;
  /** People meet in rounded squares, and one person calls from a circle. */
  isMeeting: boolean;
  title: string;
  text: string;
  accept: { label: string; disabled?: boolean; run: () => void };
  onDecline: () => void;
}

/** Over the whole shell, since the user may be anywhere when somebody calls. */
export function InvitationBanner({ icon: Icon, isMeeting, title, text, accept, onDecline }: InvitationBannerProps) {
  return (
    <section className="invitationBanner" role="alert">
      <span className="invitationMark" data-meeting={isMeeting || undefined}>
        <Icon size={20} />
      </span>
      <p>
        <strong>{title}</strong>
        <span>{text}</span>
      </p>
      <Button variant="quiet" onClick={onDecline}>
        Отклонить
      </Button>
      <Button variant="primary" disabled={accept.disabled} onClick={accept.run}>
        {accept.label}
      </Button>
    </section>
  );
}
