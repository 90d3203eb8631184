import { useState, useTransition } from "react";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { newMemoSection } from "./newMemoSection.ts";

export function NewMemoSectionDialog() {
  const app = useApp();
  const chatId = useSlice(newMemoSection, ({ source }) => source?.conversationId);
  const draft = useOldTyped<{ title: string }>(`memoSection:${chatId}`);
  const { title = "" } = draft.typed;
  const [error, setError] = useState("");
  const [adding, startAdding] = useTransition();
  const close = () => app.slice(newMemoSection).set({ source: null });

  async function add() {
    const { source } = app.slice(newMemoSection).get();
    if (!source) return;
    const failure = await app.do.memo
      .appendMessagesToMemo(source, "useful", title.trim())
      .catch((reason: unknown) => describeFailure(reason, "Не удалось добавить в заметки."));
    if (failure) return setError(failure);
    draft.forget();
    close();
  }

  return (
    <FormDialog
      title="Новый раздел"
      closeLabel="Закрыть"
      submitLabel="Добавить"
      incomplete={!title.trim()}
      busy={adding}
      onSubmit={() => startAdding(add)}
      onCancel={draft.forget}
      onClose={close}
    >
      <TextField
        label="Название раздела"
        placeholder="Например, Важное"
        readOnly={adding}
        value={title}
        error={error}
        onChange={(event) => draft.type({ title: event.target.value })}
      />
    </FormDialog>
  );
}
