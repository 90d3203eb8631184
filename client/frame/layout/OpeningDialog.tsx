import { useTypedAhead } from "../../look/keyboard/useTypedAhead.ts";
import { Modal } from "../../look/overlays/Modal.tsx";
import { Popover } from "../../look/overlays/Popover.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import "./OpeningDialog.css";

const LABEL = "Окно открывается";
const OPENED = "dialog, .popover";

/**
 * In a dialog's place until its code is there, which may take for ever: any press closes it. What is typed meanwhile would
 * otherwise be sent to the open chat.
 */
export function OpeningDialog({ onClose }: { onClose(): void }) {
  useTypedAhead(OPENED);
  return (
    <Modal className="openingDialog" aria-label={LABEL} onDismiss={onClose} onClick={onClose}>
      <Spinner />
    </Modal>
  );
}

/** The same for what opens above its button. */
export function OpeningPicker({ anchor, onClose }: { anchor: Element; onClose(): void }) {
  useTypedAhead(OPENED);
  return (
    <Popover className="openingDialog" anchor={anchor} side="above" align="end" label={LABEL} onClose={onClose}>
      <Spinner />
    </Popover>
  );
}
