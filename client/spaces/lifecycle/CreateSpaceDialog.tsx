import { useState } from "react";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp } from "../../runtime/context.ts";
import { handleCreateSpace } from "./spaceLifecycle.ts";

export function CreateSpaceDialog({ onClose }: DialogProps<"new-space">) {
  const app = useApp();
  // Outlives a cancel.
  const { typed, type, forget } = useTyped<{ title: string }>("space");
  const { title = "" } = typed;
  const { saving, error, run } = useFormRequest("Не удалось создать пространство");
  const [sentTitle, setSentTitle] = useState("");

  function create() {
    setSentTitle(title);
    void run(() => handleCreateSpace(app, title).then(forget));
  }

  return (
    <FormDialog
      title="Новое пространство"
      label="Создать пространство"
      submitLabel="Создать"
      busy={saving}
      onSubmit={create}
      onClose={onClose}
    >
      <TextField
        label="Название"
        placeholder="Например, Маркетинг"
        autoComplete="off"
        readOnly={saving}
        value={title}
        error={title === sentTitle && error}
        onChange={(event) => type({ title: event.target.value })}
      />
    </FormDialog>
  );
}
