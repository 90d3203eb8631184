import { type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { classNames } from "../../look/classNames.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import "./HandshakePanel.css";

interface HandshakePanelProps {
  /** The section's accessible name. */
  label: string;
  heading: string;
  open: boolean;
  /** Also told of the panel going away while it is open. */
  onOpenChange?(open: boolean): void;
  /** Changes whenever the controls are replaced. */
  step: string;
  busy?: boolean;
  /** Fills a sign-in card, instead of being a part of the settings. */
  standalone?: boolean;
  /** What stands in the panel's place while it is closed. */
  entry: ReactNode;
  children: ReactNode;
}

/** A button that unfolds into a procedure of several steps, and keeps the keyboard inside it from step to step. */
export function HandshakePanel(props: HandshakePanelProps) {
  const { label, heading, open, step, busy = false, standalone, entry, children } = props;
  const frame = useRef<HTMLDivElement>(null);
  const wasOpened = useRef(false);
  const tellOpen = useEffectEvent((now: boolean) => props.onOpenChange?.(now));

  useEffect(() => {
    if (!open) return;
    tellOpen(true);
    return () => tellOpen(false);
  }, [open]);

  // A control that is removed or disabled drops the focus. The heading holds it until there is a field to type in.
  useEffect(() => {
    wasOpened.current ||= open;
    const focused = document.activeElement;
    const isAdrift =
      !focused || focused.matches("body, :disabled") || (frame.current?.contains(focused) && focused.matches("h1, h3"));
    if (!wasOpened.current || !isAdrift) return;
    const find = (selector: string) => frame.current?.querySelector<HTMLElement>(selector);
    (find("[data-autofocus]:enabled") ?? find(".handshakeHeading, button"))?.focus();
  }, [open, step, busy]);

  const Heading = standalone ? "h1" : "h3";
  return (
    <div ref={frame} className={classNames("handshake", standalone && "handshake-standalone")}>
      {open ? (
        <section className="handshakePanel" aria-label={label} aria-busy={busy}>
          <Heading className="handshakeHeading" tabIndex={-1}>
            {heading}
          </Heading>
          {children}
        </section>
      ) : (
        entry
      )}
    </div>
  );
}

export function HandshakeProgress({ children }: { children: ReactNode }) {
  return (
    <p className="handshakeProgress" role="status">
      <Spinner />
      {children}
    </p>
  );
}
