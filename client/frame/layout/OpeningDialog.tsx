import { Modal } from "../../look/overlays/Modal.tsx";
import { frontDialog } from "../../look/overlays/useFrontDialog.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import "./OpeningDialog.css";

/** In a dialog's place until its code is there. What is typed meanwhile would otherwise be sent to the open chat. */
export function OpeningDialog({ onClose }: { onClose(): void }) {
  return (
    <Modal className="openingDialog" aria-label="Окно открывается" onDismiss={onClose}>
      <input ref={passOn} aria-label="Текст для окна" inputMode="none" data-autofocus />
      <Spinner />
    </Modal>
  );
}

/** Into the dialog's first field, which has the focus by then. */
function passOn(typed: HTMLInputElement) {
  return () =>
    queueMicrotask(() => {
      if (typed.value && frontDialog()) document.execCommand("insertText", false, typed.value);
    });
}
