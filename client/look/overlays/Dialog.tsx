import { useId, useRef, type MouseEvent, type ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../controls/IconButton.tsx";
import { CloseGlyph } from "../icons/glyphs.ts";
import { Modal } from "./Modal.tsx";

interface DialogProps {
  title: ReactNode;
  /** Accessible name, when it is not the title. */
  label?: string;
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
  label,
  onClose,
  footer,
  closeLabel,
  dismissible = true,
  wide,
  role,
  className,
  children,
}: DialogProps) {
  const id = useId();
  const pressedBeside = useRef(false);
  const dismiss = () => dismissible && onClose();

  return (
    <Modal
      role={role}
      className={classNames(wide && "dialog-wide", className)}
      aria-label={label}
      aria-labelledby={label ? undefined : `${id}-title`}
      aria-describedby={role && children ? `${id}-body` : undefined}
      onDismiss={dismiss}
      onPointerDown={(event) => (pressedBeside.current = isBeside(event))}
      onClick={(event) => pressedBeside.current && isBeside(event) && dismiss()}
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
    </Modal>
  );
}

function isBeside({ target, currentTarget, clientX, clientY }: MouseEvent): boolean {
  if (target !== currentTarget) return false;
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  return clientX < left || clientX > right || clientY < top || clientY > bottom;
}
