import { useId, useState, type SubmitEvent } from "react";
import { useFormRequest } from "../../chats/details/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import type { Space } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { handleDeleteSpace } from "./spaceLifecycle.ts";

/** It goes with the page when the space has been deleted. */
export function DeleteSpaceDialog({ space, onClose }: { space: Space; onClose: () => void }) {
  const app = useApp();
  const formId = useId();
  const [typed, setTyped] = useState("");
  const { saving, error, run } = useFormRequest("Не удалось удалить пространство");
  const isConfirmed = typed.trim() === space.title;

  function submit(event: SubmitEvent) {
    event.preventDefault();
    if (isConfirmed) void run(() => handleDeleteSpace(app, space.id));
  }

  return (
    <ActionDialog
      title="Удалить пространство?"
      label="Подтверждение удаления пространства"
      busy={saving}
      onClose={onClose}
      actions={
        <Button variant="dangerSolid" type="submit" form={formId} disabled={!isConfirmed} busy={saving}>
          Удалить пространство
        </Button>
      }
    >
      <p>Пространство «{space.title}» исчезнет для всех пользователей, а чаты внутри него больше не будут показаны.</p>
      <form id={formId} onSubmit={submit}>
        <TextField
          label="Введите точное название пространства"
          placeholder={space.title}
          autoComplete="off"
          readOnly={saving}
          value={typed}
          error={error}
          onChange={(event) => setTyped(event.target.value)}
        />
      </form>
    </ActionDialog>
  );
}
