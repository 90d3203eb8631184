import { useState } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { ThreadActionsContext, useThreadInput } from "../threadInputs.ts";

export interface Deletion {
  readonly messageIds: readonly string[];
  /** Only when every one of the messages is known to allow it. */
  readonly offersForEveryone: boolean;
  readonly forEveryone: boolean;
}

export function DeleteMessagesDialog({ deletion, onClose }: { deletion: Deletion; onClose: () => void }) {
  const actions = useThreadInput(ThreadActionsContext);
  const [forEveryone, setForEveryone] = useState(deletion.forEveryone);

  function confirm() {
    for (const messageId of deletion.messageIds) {
      if (forEveryone && deletion.offersForEveryone) actions.onDeleteForAll(messageId);
      else actions.onDeleteForMe(messageId);
    }
    onClose();
  }

  return (
    <Dialog
      title="Удалить сообщения?"
      onClose={onClose}
      footer={
        <>
          <Button variant="quiet" data-autofocus onClick={onClose}>
            Отмена
          </Button>
          <Button variant="dangerSolid" aria-label="Подтвердить удаление" onClick={confirm}>
            Удалить
          </Button>
        </>
      }
    >
      {deletion.offersForEveryone && (
        <Checkbox label="Удалить у всех" checked={forEveryone} onChange={setForEveryone} />
      )}
    </Dialog>
  );
}
