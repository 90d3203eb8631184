import type { ComponentProps, ReactNode } from "react";
import { Button } from "../controls/Button.tsx";
import { Dialog } from "./Dialog.tsx";

interface ActionDialogProps extends Omit<ComponentProps<typeof Dialog>, "footer" | "dismissible"> {
  /** The buttons after "Отмена", the main one last. */
  actions: ReactNode;
  /** While its request is under way, the dialog cannot be left. */
  busy: boolean;
}

/** A dialog that ends in one request, or is cancelled. */
export function ActionDialog({ actions, busy, ...dialog }: ActionDialogProps) {
  return (
    <Dialog
      {...dialog}
      dismissible={!busy}
      footer={
        <>
          <Button variant="quiet" disabled={busy} onClick={dialog.onClose}>
            Отмена
          </Button>
          {actions}
        </>
      }
    />
  );
}
