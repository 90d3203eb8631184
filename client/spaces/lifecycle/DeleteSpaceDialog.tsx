import { useState } from "react";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import type { Space } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { handleDeleteSpace } from "./spaceLifecycle.ts";

/** It goes with the page when the space has been deleted. */
export function DeleteSpaceDialog({ space, onClose }: { space: Space; onClose: () => void }) {
  const app = useApp();
  const [typed, setTyped] = useState("");
  const { saving, error, run } = useFormRequest("Не удалось удалить пространство");

  return (
    <FormDialog
      title="Удалить пространство?"
      label="Подтверждение удаления пространства"
      text={`Пространство «${space.title}» исчезнет для всех пользователей, а чаты внутри него больше не будут показаны.`}
      submitLabel="Удалить пространство"
      danger
      incomplete={typed.trim() !== space.title}
      busy={saving}
      onSubmit={() => void run(() => handleDeleteSpace(app, space.id))}
      onClose={onClose}
    >
      <TextField
        label="Введите точное название пространства"
        placeholder={space.title}
        autoComplete="off"
        readOnly={saving}
        value={typed}
        error={error}
        onChange={(event) => setTyped(event.target.value)}
      />
    </FormDialog>
  );
}
