import { useState, useTransition } from "react";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { useApp } from "../../runtime/context.ts";
import type { ChatDeletion } from "./chatActions.ts";

export function ClearChatDialog({ dialog: { conversationId }, onClose }: DialogProps<"clear-chat">) {
  const app = useApp();
  const me = useUserFacts();
  const chat = useConversation(conversationId);
  const [clearing, startClearing] = useTransition();
  return (
    <ActionDialog
      role="alertdialog"
      title="Очистить чат?"
      label="Подтверждение очистки чата"
      busy={clearing}
      onClose={onClose}
      actions={
        <Button
          variant="dangerSolid"
          busy={clearing}
          onClick={() => startClearing(() => app.do.chatActions.confirmClearChat(conversationId))}
        >
          Очистить
        </Button>
      }
    >
      <p>История чата{chat && ` «${conversationTitle(chat, me)}»`} будет очищена только у вас.</p>
    </ActionDialog>
  );
}

export function DeleteChatDialog({ dialog: { conversationId }, onClose }: DialogProps<"delete-chat">) {
  const app = useApp();
  const waiting = useConversation(conversationId)?.scheduled_message_meta?.visible_count;
  const [deleteHistoryForMe, setDeleteHistoryForMe] = useState(false);
  const [chosen, setChosen] = useState<ChatDeletion["mode"]>();
  const [running, startRunning] = useTransition();

  const buttonFor = (mode: ChatDeletion["mode"]) => ({
    busy: running && chosen === mode,
    disabled: running && chosen !== mode,
    onClick() {
      setChosen(mode);
      startRunning(() => app.do.chatActions.confirmChatVisibilityChange(conversationId, { mode, deleteHistoryForMe }));
    },
  });

  return (
    <ActionDialog
      role="alertdialog"
      title="Удалить чат?"
      busy={running}
      onClose={onClose}
      actions={
        <>
          <Button variant="danger" {...buttonFor("block")}>
            Заблокировать
          </Button>
          <Button variant="dangerSolid" {...buttonFor("delete")}>
            Удалить
          </Button>
        </>
      }
    >
      <p>Это действие повлияет только на ваш список чатов.</p>
      <p>Если заблокировать, собеседник не сможет писать и звонить вам.</p>
      {waiting ? <p>Запланированные сообщения уйдут и после удаления. Сначала отмените их.</p> : null}
      <Checkbox
        label="Удалить историю у меня"
        checked={deleteHistoryForMe}
        disabled={running}
        onChange={setDeleteHistoryForMe}
      />
    </ActionDialog>
  );
}
