import { useId } from "react";
import { useAskBeforeUnload } from "../../../frame/forms/useAskBeforeUnload.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { FieldError } from "../../../look/controls/Field.tsx";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { useOwnPresence } from "../ownStatus.ts";
import { StatusPreview } from "./StatusPreview.tsx";
import { useBackStep } from "../../../look/overlays/useBackStep.ts";
import { UserStatusEditor } from "./UserStatusEditor.tsx";
import { useStatusEditor } from "./useStatusEditor.ts";
import "./UserStatusDialog.css";

export function UserStatusDialog() {
  const presence = useOwnPresence();
  const editor = useStatusEditor(presence);
  const { review, busy, blocked, formError } = editor;
  const formId = useId();
  useBackStep("status", () => void editor.close());
  useAskBeforeUnload(review.dirty);

  return (
    <Dialog
      className="statusDialog"
      title="Мой статус"
      closeLabel="Закрыть редактор статуса"
      dismissible={!busy}
      onClose={() => void editor.close()}
      footer={
        <>
          {formError && <FieldError>{formError}</FieldError>}
          {editor.canReset && (
            <Button variant="quiet" disabled={blocked} onClick={() => void editor.reset()}>
              Сбросить статус
            </Button>
          )}
          <Button
            variant="primary"
            type="submit"
            form={formId}
            busy={busy}
            disabled={blocked || !review.dirty || !review.canSave}
          >
            {busy ? "Сохраняем…" : "Сохранить статус"}
          </Button>
          <span className="srOnly" role="status">
            {busy && "Сохраняем статус"}
          </span>
        </>
      }
    >
      <p>Расскажите, когда вы на связи.</p>
      <StatusPreview input={review.input} presence={presence} />
      <UserStatusEditor id={formId} editor={editor} />
    </Dialog>
  );
}
