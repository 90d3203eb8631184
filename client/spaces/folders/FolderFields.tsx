import { useState } from "react";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import type { SpaceMember } from "../../records/space.ts";
import { spaceMemberDisplayName } from "../members/memberRules.ts";
import type { FolderForm } from "./useFolderForm.ts";
import "../../look/administration/kit.css";
import "./folders.css";

interface FolderFieldsProps {
  form: FolderForm;
  members: readonly SpaceMember[];
  disabled?: boolean;
}

const SEARCH_FROM = 16;
const MOST_SHOWN = 200;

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
      {visibility === "strict_members" && <FolderMembers form={form} members={members} disabled={disabled} />}
    </>
  );
}

function FolderMembers({ form, members, disabled }: FolderFieldsProps) {
  const viewer = useViewer();
  const [query, setQuery] = useState("");
  const { memberIds } = form.values;
  // Those who were on the list come first; ticking somebody moves nobody.
  const [listed] = useState(new Set(memberIds));
  const found = members
    .filter((member) => spaceMemberDisplayName(member).toLowerCase().includes(query.trim().toLowerCase()))
    .sort((a, b) => Number(listed.has(b.user_id)) - Number(listed.has(a.user_id)));
  const tick = (id: string, checked: boolean) =>
    form.change({ memberIds: checked ? [...memberIds, id] : memberIds.filter((other) => other !== id) });

  return (
    <fieldset className="folderMembers" disabled={disabled || form.isLocked}>
      <legend className="fieldLabel">Участники папки</legend>
      {members.length >= SEARCH_FROM && (
        <SearchField
          label="Поиск участников"
          placeholder="Найти участника"
          value={query}
          onChange={setQuery}
          onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
        />
      )}
      <div className="peopleChoice">
        {found.slice(0, MOST_SHOWN).map((member) => (
          <label key={member.user_id} className="choice">
            <Avatar
              kind="dm"
              title={spaceMemberDisplayName(member)}
              src={userAvatarSrc(member.user ?? {}, viewer)}
              loading="lazy"
            />
            <span>{spaceMemberDisplayName(member)}</span>
            <input
              type="checkbox"
              checked={memberIds.includes(member.user_id)}
              onChange={({ target }) => tick(member.user_id, target.checked)}
            />
          </label>
        ))}
      </div>
      {found.length === 0 && (
        <p className="fieldHint">{members.length > 0 ? "Никого не нашли." : "В пространстве пока нет участников."}</p>
      )}
      {found.length > MOST_SHOWN && (
        <p className="fieldHint">
          Показаны первые {MOST_SHOWN} из {found.length}. Остальных найдите по имени.
        </p>
      )}
    </fieldset>
  );
}
