import { Button } from "../../../look/controls/Button.tsx";
import { holdPresses } from "../../../look/controls/holdPresses.ts";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import { useApp } from "../../../runtime/context.ts";
import { usePress } from "../usePress.ts";
import "./InvitationBanner.css";

interface InvitationBannerProps {
  icon: Glyph;
  /** People meet in rounded squares, and one person calls from a circle. */
  isMeeting: boolean;
  title: string;
  text: string;
  accept: { label: string; disabled?: boolean; run: () => unknown };
  onDecline: () => unknown;
}

export function InvitationBanner({ icon: Icon, isMeeting, title, text, accept, onDecline }: InvitationBannerProps) {
  const app = useApp();
  const [isDeclining, decline] = usePress(onDecline);
  const [isEntering, enter] = usePress(() => {
    // An editor keeps its place, with what is unsaved in it. A picture would only hide the call.
    app.do.viewer.closeViewer();
    return accept.run();
  });

  return (
    <section
      // It comes over whatever one was about to press.
      ref={holdPresses}
      className="invitationBanner"
      role="alert"
      // Whoever is typing goes on after the press.
      onMouseDown={(event) => event.preventDefault()}
    >
      <span className="invitationMark" data-meeting={isMeeting || undefined}>
        <Icon size={20} />
      </span>
      <p>
        <strong>{title}</strong>
        <span>{text}</span>
      </p>
      <Button variant="quiet" busy={isDeclining} onClick={decline}>
        Отклонить
      </Button>
      <Button variant="primary" disabled={accept.disabled} busy={isEntering} onClick={enter}>
        {accept.label}
      </Button>
    </section>
  );
}
