import { useState } from "react";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";

interface DiscussionTitleDialogProps {
  /** The chat or the post that it is about. */
  aboutId: string;
  rename?: boolean;
  initialTitle?: string;
  /** Every try with one text has the same request id. */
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

export function DiscussionTitleDialog(props: DiscussionTitleDialogProps) {
  const { aboutId, rename, initialTitle = "", onCreate, onClose } = props;
  const texts = rename ? RENAMING : CREATING;
  const draft = useTyped<{ title: string; requestId: string }>(`discussion:${aboutId}`);
  const [newRequestId] = useState(newClientRequestId);
  const { title = initialTitle, requestId = newRequestId } = draft.typed;
  const { saving, error, run } = useFormRequest(texts.failure, draft);

  async function create() {
    draft.type({ requestId });
    await onCreate(title.trim(), requestId);
    draft.forget();
    onClose();
  }

  return (
    <FormDialog
      title={texts.heading}
      submitLabel={saving ? "Сохранение…" : texts.action}
      incomplete={!title.trim()}
      busy={saving}
      onSubmit={() => void run(create)}
      onCancel={draft.forget}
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
        onChange={(event) => draft.type({ title: event.target.value })}
      />
    </FormDialog>
  );
}
