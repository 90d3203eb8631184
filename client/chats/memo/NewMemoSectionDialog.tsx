import { useState, useTransition } from "react";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp } from "../../runtime/context.ts";
import { newMemoSection } from "./newMemoSection.ts";

export function NewMemoSectionDialog() {
  const app = useApp();
  const [title, setTitle] = useState("");
  const [error, setError] = useState("");
  const [adding, startAdding] = useTransition();
  const close = () => app.slice(newMemoSection).set({ source: null });

  async function add() {
    const { source } = app.slice(newMemoSection).get();
    if (!source) return;
    const failure = await app.do.memo
      .appendMessagesToMemo(source, "useful", title.trim())
      .catch((reason: unknown) => describeFailure(reason, "Не удалось добавить в заметки."));
    if (failure) setError(failure);
    else close();
  }

  return (
    <FormDialog
      title="Новый раздел"
      closeLabel="Закрыть"
      submitLabel="Добавить"
      incomplete={!title.trim()}
      busy={adding}
      onSubmit={() => startAdding(add)}
      onClose={close}
    >
      <TextField
        label="Название раздела"
        placeholder="Например, Важное"
        readOnly={adding}
        value={title}
        error={error}
        onChange={(event) => setTitle(event.target.value)}
      />
    </FormDialog>
  );
}
