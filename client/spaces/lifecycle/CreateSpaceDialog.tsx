import { useState } from "react";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp } from "../../runtime/context.ts";
import { createSpaceDialog } from "../spaceState.ts";
import { handleCreateSpace } from "./spaceLifecycle.ts";

export function CreateSpaceDialog() {
  const app = useApp();
  const draft = useOldTyped<{ title: string }>("space");
  const { title = "" } = draft.typed;
  const { saving, error, run } = useFormRequest("Не удалось создать пространство", draft);
  const [sentTitle, setSentTitle] = useState("");

  function create() {
    setSentTitle(title);
    void run(async () => {
      await handleCreateSpace(app, title);
      draft.forget();
    });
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
        onChange={(event) => draft.type({ title: event.target.value })}
      />
    </FormDialog>
  );
}
