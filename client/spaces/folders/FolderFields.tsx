import { SelectField, TextField } from "../../look/controls/Field.tsx";
import type { SpaceMember } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { currentUserId } from "../../session/login.ts";
import { PeopleChoice } from "../members/PeopleChoice.tsx";
import type { FolderForm } from "./useFolderForm.ts";
import "./folders.css";

interface FolderFieldsProps {
  form: FolderForm;
  members: readonly SpaceMember[];
  disabled?: boolean;
}

export function FolderFields({ form, members, disabled, titleHint }: FolderFieldsProps & { titleHint?: string }) {
  const app = useApp();
  const { title, visibility, memberIds } = form.values;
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
        onChange={({ target }) => {
          if (target.value !== "strict_members") return form.change({ visibility: "all_space_members" });
          // Whoever is not on the list loses the folder from sight, and these settings with it.
          const listed = memberIds.length > 0 ? memberIds : [currentUserId(app)];
          form.change({ visibility: "strict_members", memberIds: listed });
        }}
      >
        <option value="all_space_members">Все участники пространства</option>
        <option value="strict_members">Строгий список</option>
      </SelectField>
      {visibility === "strict_members" && (
        <PeopleChoice
          label="Участники папки"
          members={members}
          chosenIds={memberIds}
          disabled={disabled || form.isLocked}
          onChange={(chosen) => form.change({ memberIds: chosen })}
        />
      )}
    </>
  );
}
