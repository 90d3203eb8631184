import { useState, useTransition } from "react";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { FormDialog } from "../../look/overlays/FormDialog.tsx";
import { useApp } from "../../runtime/context.ts";
import type { ChatFolder } from "./personalFolders.ts";

const NOT_SENT = "Нет связи с сервером. Проверьте соединение и попробуйте снова.";

export function NewFolderDialog({ dialog, onClose }: DialogProps<"new-folder">) {
  const { folders } = useApp().do;
  const create = (title: string) => folders.createPersonalFolder(title, dialog.seedConversationId);
  return <FolderTitleDialog onSave={create} onClose={onClose} />;
}

export function RenameFolderDialog({ dialog: { folder }, onClose }: DialogProps<"rename-folder">) {
  const { folders } = useApp().do;
  const rename = (title: string) => folders.renamePersonalFolder(folder.id, title);
  return <FolderTitleDialog folder={folder} onSave={rename} onClose={onClose} />;
}

interface FolderTitleDialogProps {
  /** None for a new one. */
  folder?: ChatFolder;
  onSave(title: string): Promise<string>;
  onClose(): void;
}

function FolderTitleDialog({ folder, onSave, onClose }: FolderTitleDialogProps) {
  const [title, setTitle] = useState(folder?.title ?? "");
  const [error, setError] = useState("");
  const [saving, startSaving] = useTransition();

  function save() {
    if (!title.trim()) return setError("Введите название папки.");
    startSaving(async () => setError(await onSave(title.trim()).catch(() => NOT_SENT)));
  }

  return (
    <FormDialog
      title={folder ? "Настройки папки" : "Новая папка"}
      label={folder ? undefined : "Создать папку"}
      submitLabel={folder ? "Сохранить" : "Создать"}
      busy={saving}
      onSubmit={save}
      onClose={onClose}
    >
      <TextField
        label="Название"
        placeholder="Например, Важно"
        autoComplete="off"
        readOnly={saving}
        value={title}
        error={error}
        // The focus comes anew with the window, and the next letter would replace all that was typed.
        onFocus={(event) => title === folder?.title && event.target.select()}
        onChange={(event) => {
          setTitle(event.target.value);
          setError("");
        }}
      />
    </FormDialog>
  );
}

export function DeleteFolderDialog({ dialog: { folder }, onClose }: DialogProps<"delete-folder">) {
  const app = useApp();
  const [deleting, startDeleting] = useTransition();
  return (
    <ActionDialog
      role="alertdialog"
      title="Удалить папку?"
      label="Подтверждение удаления папки"
      busy={deleting}
      onClose={onClose}
      actions={
        <Button
          variant="dangerSolid"
          busy={deleting}
          onClick={() => startDeleting(() => app.do.folders.deletePersonalFolder(folder.id))}
        >
          Удалить папку
        </Button>
      }
    >
      <p>Папка «{folder.title}» будет удалена только у вас. Чаты останутся на месте.</p>
    </ActionDialog>
  );
}
