import { useId, useState, type SubmitEvent } from "react";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { useFormRequest } from "../details/useFormRequest.ts";

interface DiscussionTitleDialogProps {
  rename?: boolean;
  initialTitle?: string;
  /** Every try from one dialog has the same request id. */
  onCreate(title: string, requestId: string): Promise<void>;
  onClose(): void;
}

const MAX_TITLE_LENGTH = 200;

const CREATING = {
  heading: "Создать ветку обсуждения",
  hint: "Первый комментарий: «Заголовок: » и введённое название.",
  action: "Создать",
  failure: "Не удалось создать ветку. Попробуйте ещё раз.",
};
const RENAMING = {
  heading: "Изменить название ветки",
  hint: "Название изменится в списке чатов. Первое сообщение останется прежним.",
  action: "Сохранить",
  failure: "Не удалось сохранить название. Попробуйте ещё раз.",
};

export function DiscussionTitleDialog({ rename, initialTitle = "", onCreate, onClose }: DiscussionTitleDialogProps) {
  const texts = rename ? RENAMING : CREATING;
  const formId = useId();
  const [title, setTitle] = useState(initialTitle);
  const [requestId] = useState(newClientRequestId);
  const { saving, error, run } = useFormRequest(texts.failure);

  function submit(event: SubmitEvent) {
    event.preventDefault();
    if (title.trim()) void run(() => onCreate(title.trim(), requestId).then(onClose));
  }

  return (
    <ActionDialog
      title={texts.heading}
      busy={saving}
      onClose={onClose}
      actions={
        <Button variant="primary" type="submit" form={formId} busy={saving} disabled={!title.trim()}>
          {saving ? "Сохранение…" : texts.action}
        </Button>
      }
    >
      <form id={formId} onSubmit={submit}>
        {/* Read-only, not disabled: after a refusal the caret is still there. */}
        <TextField
          label="Название ветки"
          hint={texts.hint}
          error={error}
          value={title}
          maxLength={MAX_TITLE_LENGTH}
          readOnly={saving}
          onChange={(event) => setTitle(event.target.value)}
        />
      </form>
    </ActionDialog>
  );
}
