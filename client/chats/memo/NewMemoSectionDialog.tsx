import { useId, useState, type SubmitEvent } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { useApp } from "../../runtime/context.ts";
import { newMemoSection } from "./newMemoSection.ts";

export function NewMemoSectionDialog() {
  const app = useApp();
  const formId = useId();
  const [title, setTitle] = useState("");
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const close = () => app.slice(newMemoSection).set({ source: null });

  async function add(event: SubmitEvent) {
    event.preventDefault();
    const { source } = app.slice(newMemoSection).get();
    if (!source || busy || !title.trim()) return;
    setBusy(true);
    const failure = await app.do.memo.addMessagesToMemo(source, "useful", title.trim()).finally(() => setBusy(false));
    if (failure) setError(failure);
    else close();
  }

  return (
    <ActionDialog
      title="Новый раздел"
      closeLabel="Закрыть"
      busy={busy}
      onClose={close}
      actions={
        <Button variant="primary" type="submit" form={formId} busy={busy} disabled={!title.trim()}>
          Добавить
        </Button>
      }
    >
      <form id={formId} onSubmit={add}>
        <TextField
          label="Название раздела"
          placeholder="Например, Важное"
          value={title}
          error={error}
          onChange={(event) => setTitle(event.target.value)}
        />
      </form>
    </ActionDialog>
  );
}
