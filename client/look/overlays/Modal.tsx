import { useImperativeHandle, useLayoutEffect, useRef, type ComponentProps, type KeyboardEvent } from "react";
import { createPortal } from "react-dom";
import { classNames } from "../classNames.ts";
import { rememberCaret } from "./rememberCaret.ts";
import { repeatFocusEvent } from "./repeatFocusEvent.ts";

interface ModalProps extends Omit<ComponentProps<"dialog">, "onKeyDown" | "onCancel" | "onClose"> {
  /** Escape, or the system's request to close. The window stays for as long as it is mounted. */
  onDismiss: () => void;
}

/** The bare window of a `Dialog`, for editors that lay out all of it themselves. */
export function Modal({ ref: outerRef, onDismiss, onClick, className, ...dialog }: ModalProps) {
  const ref = useRef<HTMLDialogElement>(null);
  useImperativeHandle<HTMLDialogElement | null, HTMLDialogElement | null>(outerRef, () => ref.current, []);

  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const restoreCaret = rememberCaret();
    element.showModal();
    const first =
      element.querySelector<HTMLElement>("[data-autofocus]") ??
      element.querySelector<HTMLElement>(".input:enabled, .searchField > input");
    first?.focus();
    return () => {
      element.close();
      restoreCaret();
      repeatFocusEvent();
    };
  }, []);

  function handleKey(event: KeyboardEvent) {
    // Shortcuts of the page behind must not hear what is typed here.
    event.stopPropagation();
    if (event.key !== "Escape" || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onDismiss();
  }

  return createPortal(
    <dialog
      ref={ref}
      className={classNames("dialog", className)}
      onKeyDown={handleKey}
      onCancel={(event) => {
        // A file chooser that is given up sends the same event.
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        onDismiss();
      }}
      onClose={({ target, currentTarget }) => {
        // A repeated close request cannot be prevented, but only the owner decides whether the dialog is open.
        if (target === currentTarget && currentTarget.isConnected && !currentTarget.open) currentTarget.showModal();
      }}
      onClick={(event) => {
        event.stopPropagation();
        onClick?.(event);
      }}
      {...dialog}
    />,
    document.body,
  );
}
