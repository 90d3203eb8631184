import { useId, useState, type SubmitEvent } from "react";
import { useFormRequest } from "../../chats/details/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { createSpaceDialog } from "../spaceState.ts";
import { handleCreateSpace } from "./spaceLifecycle.ts";

export function CreateSpaceDialog() {
  const app = useApp();
  const formId = useId();
  const title = useSlice(createSpaceDialog, (dialog) => dialog.title);
  const { saving, error, run } = useFormRequest("Не удалось создать пространство");
  const [sentTitle, setSentTitle] = useState("");
  const close = () => app.slice(createSpaceDialog).set({ open: false });

  function submit(event: SubmitEvent) {
    event.preventDefault();
    setSentTitle(title);
    void run(() => handleCreateSpace(app));
  }

  return (
    <ActionDialog
      title="Новое пространство"
      label="Создать пространство"
      busy={saving}
      onClose={close}
      actions={
        <Button variant="primary" type="submit" form={formId} busy={saving}>
          Создать
        </Button>
      }
    >
      <form id={formId} onSubmit={submit}>
        <TextField
          label="Название"
          placeholder="Например, Маркетинг"
          autoComplete="off"
          readOnly={saving}
          value={title}
          error={title === sentTitle && error}
          onChange={(event) => app.slice(createSpaceDialog).set({ title: event.target.value })}
        />
      </form>
    </ActionDialog>
  );
}
