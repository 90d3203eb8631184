import { useState } from "react";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { createSpaceDialog } from "../spaceState.ts";
import { handleCreateSpace } from "./spaceLifecycle.ts";

export function CreateSpaceDialog() {
  const app = useApp();
  const title = useSlice(createSpaceDialog, (dialog) => dialog.title);
  const { saving, error, run } = useFormRequest("Не удалось создать пространство");
  const [sentTitle, setSentTitle] = useState("");

  function create() {
    setSentTitle(title);
    void run(() => handleCreateSpace(app, title));
  }

  return (
    <FormDialog
      title="Новое пространство"
      label="Создать пространство"
      submitLabel="Создать"
      busy={saving}
      onSubmit={create}
      onClose={() => app.slice(createSpaceDialog).set({ open: false })}
    >
      <TextField
        label="Название"
        placeholder="Например, Маркетинг"
        autoComplete="off"
        readOnly={saving}
        value={title}
        error={title === sentTitle && error}
        onChange={(event) => app.slice(createSpaceDialog).set({ title: event.target.value })}
      />
    </FormDialog>
  );
}
