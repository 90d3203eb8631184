import { useId, useLayoutEffect, useRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { classNames } from "../classNames.ts";
import { IconButton } from "../controls/IconButton.tsx";
import { CloseGlyph } from "../icons/glyphs.ts";

interface DialogProps {
  title: ReactNode;
  /** Escape, the close button, or a press beside the dialog. */
  onClose: () => void;
  /** The buttons, the main one last. */
  footer?: ReactNode;
  /** Accessible name of a close button in the header; none without it. */
  closeLabel?: string;
  /** While false (a request is under way), `onClose` is not called. */
  dismissible?: boolean;
  wide?: boolean;
  role?: "alertdialog";
  className?: string;
  children?: ReactNode;
}

/** Modal while it is mounted. The focus starts at `[data-autofocus]`, else at the first field, and returns afterwards. */
export function Dialog({
  title,
  onClose,
  footer,
  closeLabel,
  dismissible = true,
  wide,
  role,
  className,
  children,
}: DialogProps) {
  const ref = useRef<HTMLDialogElement>(null);
  const id = useId();
  const pressedBeside = useRef(false);
  const dismiss = () => dismissible && onClose();

  useLayoutEffect(() => {
    const dialog = ref.current;
    if (!dialog) return;
    dialog.showModal();
    const first =
      dialog.querySelector<HTMLElement>("[data-autofocus]") ??
      dialog.querySelector<HTMLElement>(".input:enabled, .searchField > input");
    first?.focus();
    return () => dialog.close();
  }, []);

  function handleKey(event: KeyboardEvent) {
    // Shortcuts of the page behind must not hear what is typed here.
    event.stopPropagation();
    if (event.key !== "Escape" || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    dismiss();
  }

  return createPortal(
    <dialog
      ref={ref}
      role={role}
      className={classNames("dialog", wide && "dialog-wide", className)}
      aria-labelledby={`${id}-title`}
      aria-describedby={role && children ? `${id}-body` : undefined}
      onKeyDown={handleKey}
      onCancel={(event) => {
        // A file chooser that is given up sends the same event.
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        dismiss();
      }}
      onClose={({ target, currentTarget }) => {
        // A repeated close request cannot be prevented, but only the owner decides whether the dialog is open.
        if (target === currentTarget && currentTarget.isConnected && !currentTarget.open) currentTarget.showModal();
      }}
      onPointerDown={(event) => (pressedBeside.current = isBeside(event))}
      onClick={(event) => {
        event.stopPropagation();
        if (pressedBeside.current && isBeside(event)) dismiss();
      }}
    >
      <header>
        <h2 id={`${id}-title`}>{title}</h2>
        {closeLabel && <IconButton icon={CloseGlyph} label={closeLabel} disabled={!dismissible} onClick={onClose} />}
      </header>
      {children && (
        <div id={`${id}-body`} className="dialogBody scrolls">
          {children}
        </div>
      )}
      {footer && <footer>{footer}</footer>}
    </dialog>,
    document.body,
  );
}

function isBeside({ target, currentTarget, clientX, clientY }: MouseEvent): boolean {
  if (target !== currentTarget) return false;
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  return clientX < left || clientX > right || clientY < top || clientY > bottom;
}
