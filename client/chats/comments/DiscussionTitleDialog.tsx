import { useState } from "react";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";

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
  const [title, setTitle] = useState(initialTitle);
  const [requestId] = useState(newClientRequestId);
  const { saving, error, run } = useFormRequest(texts.failure);

  return (
    <FormDialog
      title={texts.heading}
      submitLabel={saving ? "Сохранение…" : texts.action}
      incomplete={!title.trim()}
      busy={saving}
      onSubmit={() => void run(() => onCreate(title.trim(), requestId).then(onClose))}
      onClose={onClose}
    >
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
    </FormDialog>
  );
}
