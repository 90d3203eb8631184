import { useEffect, useRef, type KeyboardEvent, type ReactNode } from "react";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import "./EditPane.css";

interface EditPaneProps {
  /** Also the name of the region. */
  title: string;
  subtitle?: string;
  meta?: string;
  /** For a page with a heading and a way back of its own. */
  hideHeader?: boolean;
  backLabel?: string;
  /** Closes the pane unless it is given. Escape does the same. */
  onBack?: () => void;
  /** Stays in view below the page. */
  footer?: ReactNode;
  children?: ReactNode;
}

/** The frame of a details page. Its body scrolls. */
export function EditPane({ title, subtitle, meta, hideHeader, backLabel, onBack, footer, children }: EditPaneProps) {
  const { closeDetailsPanel } = useApp().do.navigation;
  const back = onBack ?? closeDetailsPanel;
  const pane = useRef<HTMLElement>(null);

  // What had the focus has left with the thread.
  useEffect(() => {
    const first = pane.current?.querySelector<HTMLElement>("[data-autofocus]") ?? pane.current?.querySelector("h2");
    first?.focus({ preventScroll: true });
  }, []);

  function backOnEscape({ key, defaultPrevented, nativeEvent, target, currentTarget }: KeyboardEvent) {
    if (key !== "Escape" || defaultPrevented || nativeEvent.isComposing) return;
    // React also brings the keys of menus and dialogs, which stand elsewhere in the document.
    if (currentTarget.contains(target as Node) && !holdsText(target)) back();
  }

  return (
    <section ref={pane} className="detailsPane" aria-label={title} tabIndex={-1} onKeyDown={backOnEscape}>
      {!hideHeader && (
        <header className="detailsPaneHeader">
          <IconButton icon={ArrowLeftGlyph} label={backLabel ?? "Назад к чату"} onClick={() => back()} />
          <div>
            <h2 tabIndex={-1}>{title}</h2>
            {subtitle && <p>{subtitle}</p>}
            {meta && <small>{meta}</small>}
          </div>
        </header>
      )}
      <div className="detailsPaneBody scrolls">{children}</div>
      {footer && <footer className="detailsPaneFooter">{footer}</footer>}
    </section>
  );
}

/** A stray Escape must not take typed text away with the page. */
function holdsText(target: EventTarget): boolean {
  if (target instanceof HTMLTextAreaElement) return target.value !== "";
  return target instanceof HTMLInputElement && /^(text|search|tel)$/.test(target.type) && target.value !== "";
}
