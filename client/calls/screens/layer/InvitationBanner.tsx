import { useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { Button } from "../../../look/controls/Button.tsx";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import { useFrontDialog } from "../../../look/overlays/useFrontDialog.ts";
import { useFullScreenElement } from "../../../look/overlays/useFullScreenElement.ts";
import { useApp } from "../../../runtime/context.ts";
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

/** Over the whole shell and its dialogs, since the user may be anywhere when somebody calls. */
export function InvitationBanner({ icon: Icon, isMeeting, title, text, accept, onDecline }: InvitationBannerProps) {
  const app = useApp();
  const fullScreen = useFullScreenElement();
  const host = useFrontDialog() ?? fullScreen ?? document.body;
  const ref = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    // A dialog that closes with this very drawing has taken it along, and the next one stands elsewhere.
    if (ref.current?.isConnected) ref.current.togglePopover(true);
  }, [host]);

  function enter() {
    // An editor keeps its place, with what is unsaved in it. A picture would only hide the call.
    app.do.viewer.closeViewer();
    accept.run();
  }

  return createPortal(
    <section
      ref={ref}
      popover="manual"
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
      <Button variant="quiet" onClick={onDecline}>
        Отклонить
      </Button>
      <Button variant="primary" disabled={accept.disabled} onClick={enter}>
        {accept.label}
      </Button>
    </section>,
    host,
  );
}
