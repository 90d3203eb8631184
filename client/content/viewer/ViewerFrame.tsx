import { useEffect, useEffectEvent, useLayoutEffect, useRef, type ComponentProps, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { classNames } from "../../look/classNames.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ChatGlyph, CloseGlyph } from "../../look/icons/glyphs.ts";
import { decodeFileName } from "../contentTexts.ts";
import type { AttachmentViewerState, ViewerMediaItem } from "./viewerState.ts";
import "./ViewerFrame.css";

export interface ViewerProps {
  viewer: AttachmentViewerState;
  /** The one that is shown. */
  item: ViewerMediaItem;
  assetToken: string;
  onClose(): void;
  /** An index outside the gallery changes nothing. */
  onShow(index: number): void;
  onGoToMessage?(): void;
  onOpenMessageLink(href: string): boolean;
}

interface ViewerFrameProps extends ComponentProps<"div"> {
  label?: string;
  onClose(): void;
  /** Closes, unless this is given. */
  onEscape?(): void;
}

interface ViewerHeaderProps extends Pick<ViewerProps, "item" | "onClose" | "onGoToMessage"> {
  mark?: ReactNode;
  details: string;
  /** The actions of this kind of viewer. */
  children?: ReactNode;
}

/** Modal while it is mounted. The focus starts at `[data-autofocus]`, else on the card, and returns afterwards. */
export function ViewerFrame({ label = "Просмотр вложения", onClose, onEscape, className, ...card }: ViewerFrameProps) {
  const ref = useRef<HTMLDialogElement>(null);
  const escape = onEscape ?? onClose;

  useLayoutEffect(() => {
    const dialog = ref.current;
    if (!dialog) return;
    dialog.showModal();
    const first = dialog.querySelector<HTMLElement>("[data-autofocus]") ?? dialog.querySelector<HTMLElement>(".viewer");
    // After typing, the browser would frame the whole document.
    first?.focus({ focusVisible: false });
    return () => dialog.close();
  }, []);

  // When the control that held the focus is gone, keys go to the page's body, and the chat behind would hear them.
  const catchStrayEscape = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.target !== document.body) return;
    event.preventDefault();
    event.stopPropagation();
    escape();
  });
  useEffect(() => {
    addEventListener("keydown", catchStrayEscape, true);
    return () => removeEventListener("keydown", catchStrayEscape, true);
  }, []);

  return createPortal(
    <dialog
      ref={ref}
      className="viewerOverlay"
      aria-label={label}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.key !== "Escape" || event.defaultPrevented) return;
        event.preventDefault();
        escape();
      }}
      onClose={({ target, currentTarget }) => target === currentTarget && !currentTarget.open && onClose()}
    >
      <button type="button" className="viewerBackdrop" aria-label="Закрыть просмотр" tabIndex={-1} onClick={onClose} />
      <div className={classNames("viewer", className)} tabIndex={-1} {...card} />
    </dialog>,
    document.body,
  );
}

export function ViewerHeader({ item, mark, details, onGoToMessage, onClose, children }: ViewerHeaderProps) {
  const name = decodeFileName(item.attachment.filename);
  return (
    <div className="viewerHeader">
      {mark}
      <div className="viewerTitle" role="status">
        <strong title={name}>{name}</strong>
        <small>{details}</small>
      </div>
      <div className="viewerActions">
        {onGoToMessage && <IconButton icon={ChatGlyph} label="Перейти к сообщению" onClick={onGoToMessage} />}
        {children}
        <IconButton icon={CloseGlyph} label="Закрыть" onClick={onClose} />
      </div>
    </div>
  );
}
