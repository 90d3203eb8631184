import { SelectField, TextField } from "../../look/controls/Field.tsx";
import type { SpaceMember } from "../../records/space.ts";
import { PeopleChoice } from "../members/PeopleChoice.tsx";
import type { FolderForm } from "./useFolderForm.ts";
import "./folders.css";

interface FolderFieldsProps {
  form: FolderForm;
  members: readonly SpaceMember[];
  disabled?: boolean;
}

export function FolderFields({ form, members, disabled, titleHint }: FolderFieldsProps & { titleHint?: string }) {
  const { title, visibility } = form.values;
  return (
    <>
      <TextField
        label="Название"
        placeholder="Например, Поддержка"
        autoComplete="off"
        autoFocus
        hint={titleHint}
        disabled={disabled}
        // Keeps the focus, so that Enter can try again.
        readOnly={form.isLocked}
        value={title}
        onChange={({ target }) => form.change({ title: target.value })}
      />
      <SelectField
        label="Видимость"
        hint="Видимость папки не дает доступ к самим чатам."
        disabled={disabled || form.isLocked}
        value={visibility}
        onChange={({ target }) =>
          form.change({ visibility: target.value === "strict_members" ? "strict_members" : "all_space_members" })
        }
      >
        <option value="all_space_members">Все участники пространства</option>
        <option value="strict_members">Строгий список</option>
      </SelectField>
      {visibility === "strict_members" && (
        <PeopleChoice
          label="Участники папки"
          members={members}
          chosenIds={form.values.memberIds}
          disabled={disabled || form.isLocked}
          onChange={(memberIds) => form.change({ memberIds })}
        />
      )}
    </>
  );
}
