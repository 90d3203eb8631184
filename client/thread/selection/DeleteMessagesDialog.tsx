import { useState } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { useApp } from "../../runtime/context.ts";
import { canDeleteForEveryone, deletionForEveryoneText } from "../menu/messageFacts.ts";
import type { SelectionFacts } from "./selectionFacts.ts";

export function DeleteMessagesDialog({ facts, onClose }: { facts: SelectionFacts; onClose: () => void }) {
  const { messageActions, threadModes } = useApp().do;
  const [forEveryone, setForEveryone] = useState(false);
  const offersForEveryone = facts.messages.every((message) => canDeleteForEveryone(message, facts));

  function confirm() {
    const chatId = facts.threadConversationId;
    const ids = facts.messages.map(({ id }) => id);
    threadModes.clearMessageSelection();
    if (forEveryone && offersForEveryone)
      for (const id of ids) void messageActions.deleteOpenChatMessageForAll(chatId, id);
    else void messageActions.deleteMessageForMe(chatId, ids);
  }

  return (
    <Dialog
      title="Удалить сообщения?"
      label="Подтверждение удаления сообщений"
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
      {offersForEveryone && (
        <Checkbox label={deletionForEveryoneText(facts.messages)} checked={forEveryone} onChange={setForEveryone} />
      )}
    </Dialog>
  );
}
