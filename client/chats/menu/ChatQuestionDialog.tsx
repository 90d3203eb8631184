import { useState, useTransition } from "react";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { ChatDeletion } from "./chatActions.ts";
import { chatQuestion } from "./chatQuestion.ts";

interface QuestionProps {
  conversationId: string;
  onClose(): void;
}

export function ChatQuestionDialog() {
  const app = useApp();
  const question = useSlice(chatQuestion, (state) => state.question);
  if (!question) return null;
  const Question = question.kind === "clear" ? ClearChatDialog : DeleteChatDialog;
  return (
    <Question
      conversationId={question.conversationId}
      onClose={() => app.slice(chatQuestion).set({ question: null })}
    />
  );
}

function ClearChatDialog({ conversationId, onClose }: QuestionProps) {
  const app = useApp();
  const viewer = useViewer();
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
      <p>История чата{chat && ` «${conversationTitle(chat, viewer)}»`} будет очищена только у вас.</p>
    </ActionDialog>
  );
}

function DeleteChatDialog({ conversationId, onClose }: QuestionProps) {
  const app = useApp();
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
      <Checkbox
        label="Удалить историю у меня"
        checked={deleteHistoryForMe}
        disabled={running}
        onChange={setDeleteHistoryForMe}
      />
    </ActionDialog>
  );
}
