import { useState } from "react";
import type { NewThread } from "../../conversations/discussions/discussionHandlers.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";

interface DiscussionTitleDialogProps {
  /** The chat or the post that it is about. */
  aboutId: string;
  rename?: boolean;
  /** The title as it is now, which others may change as well. */
  held?: { title: string; revision?: number };
  /** The revision is that of the title which the new one is to replace. */
  onSave(thread: NewThread, revision?: number): Promise<void>;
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
  const { aboutId, rename, held, onSave, onClose } = props;
  const texts = rename ? RENAMING : CREATING;
  const draft = useOldTyped<NewThread & { revision?: number }>(`discussion:${aboutId}`);
  const [newRequestId] = useState(newClientRequestId);
  const { title = held?.title ?? "", requestId = newRequestId, tried = [] } = draft.typed;
  // What an earlier try has made of it is no colleague's.
  const isOwn = held !== undefined && tried.includes(held.title);
  const revision = (isOwn ? undefined : draft.typed.revision) ?? held?.revision;
  const { saving, error, run } = useFormRequest(texts.failure, draft);

  async function save() {
    const thread = { title: title.trim(), requestId, tried };
    draft.type({ requestId, tried: [...tried, thread.title] });
    await onSave(thread, revision).catch((error: unknown) => {
      // It names the newer title, which the next try may replace.
      if (hasErrorStatus(error, 409)) draft.type({ revision: undefined });
      throw error;
    });
    draft.forget();
    onClose();
  }

  return (
    <FormDialog
      title={texts.heading}
      submitLabel={saving ? "Сохранение…" : texts.action}
      incomplete={!title.trim()}
      busy={saving}
      onSubmit={() => void run(save)}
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
        onChange={(event) => draft.type({ title: event.target.value, revision })}
      />
    </FormDialog>
  );
}
