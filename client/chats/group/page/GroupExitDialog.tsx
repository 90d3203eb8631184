import { useState } from "react";
import { useFormRequest } from "../../../frame/forms/useFormRequest.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { ActionDialog } from "../../../look/overlays/ActionDialog.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import type { ConversationSummary } from "../../../records/conversation.ts";
import { useApp } from "../../../runtime/context.ts";
import type { GroupExit } from "../groupActions.ts";

interface GroupExitDialogProps {
  chat: ConversationSummary;
  action: GroupExit;
  onClose: () => void;
}

const GROUP = { subject: "Группа", object: "группу", whose: "группы" };
const CHANNEL = { subject: "Канал", object: "канал", whose: "канала" };

/** Asks once before leaving, and twice before deleting for everybody. It goes with the page when that has been done. */
export function GroupExitDialog({ chat, action, onClose }: GroupExitDialogProps) {
  const { groupActions } = useApp().do;
  const [step, setStep] = useState(0);
  const { saving, error, run } = useFormRequest("Не удалось изменить видимость чата");
  const questions = questionsBefore(action, chat);
  const { title, texts, confirmLabel } = questions[step] ?? questions[0];

  function confirm() {
    if (step + 1 < questions.length) setStep(step + 1);
    else void run(() => groupActions.exitGroup(action, chat));
  }

  return (
    <ActionDialog
      key={step}
      role="alertdialog"
      title={title}
      busy={saving}
      onClose={onClose}
      actions={
        <Button variant="dangerSolid" busy={saving} onClick={confirm}>
          {confirmLabel}
        </Button>
      }
    >
      {error && <Banner variant="danger">{error}</Banner>}
      {texts.map((text) => (
        <p key={text}>{text}</p>
      ))}
    </ActionDialog>
  );
}

function questionsBefore(action: GroupExit, chat: ConversationSummary) {
  const { subject, object, whose } = chat.type === "channel" ? CHANNEL : GROUP;
  if (action === "leave") {
    const text = `${subject} исчезнет только из вашего списка чатов. Остальные участники сохранят доступ.`;
    return [{ title: `Покинуть ${object}?`, texts: [text], confirmLabel: `Покинуть ${object}` }] as const;
  }
  const everybody = chat.space_id ? "всех участников пространства" : "всех участников";
  const loss = `${subject} «${chat.title}» исчезнет у ${everybody}. Сообщения и данные останутся в базе.`;
  const warning = `Это второе подтверждение. После удаления ${subject.toLowerCase()} не будет показываться в списках и поиске.`;
  return [
    { title: `Удалить ${object} для всех?`, texts: [loss], confirmLabel: "Продолжить" },
    { title: `Подтвердите удаление ${whose}`, texts: [loss, warning], confirmLabel: `Удалить ${object} для всех` },
  ] as const;
}
