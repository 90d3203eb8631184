import { useState, useTransition } from "react";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp } from "../../runtime/context.ts";

export function NewMemoSectionDialog({ dialog, onClose }: DialogProps<"new-memo-section">) {
  const app = useApp();
  const [title, setTitle] = useState("");
  const [error, setError] = useState("");
  const [adding, startAdding] = useTransition();

  async function add() {
    const failure = await app.do.memo
      .appendMessagesToMemo(dialog.source, "useful", title.trim())
      .catch((reason: unknown) => describeFailure(reason, "Не удалось добавить в заметки."));
    if (failure) setError(failure);
    else onClose();
  }

  return (
    <FormDialog
      title="Новый раздел"
      closeLabel="Закрыть"
      submitLabel="Добавить"
      incomplete={!title.trim()}
      busy={adding}
      onSubmit={() => startAdding(add)}
      onClose={onClose}
    >
      <TextField
        label="Название раздела"
        placeholder="Например, Важное"
        hint="Это общие заметки чата, не личные."
        readOnly={adding}
        value={title}
        error={error}
        onChange={(event) => setTitle(event.target.value)}
      />
    </FormDialog>
  );
}
