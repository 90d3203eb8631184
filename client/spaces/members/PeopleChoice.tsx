import { useState } from "react";
import { SearchField } from "../../look/controls/SearchField.tsx";
import type { SpaceMember } from "../../records/space.ts";
import { FaceOf } from "./FaceOf.tsx";
import { matching, memberWords, spaceMemberName } from "./memberRules.ts";
import "../../look/administration/kit.css";
import "./PeopleChoice.css";

interface PeopleChoiceProps {
  label: string;
  hint?: string;
  members: readonly SpaceMember[];
  chosenIds: readonly string[];
  disabled?: boolean;
  onChange(chosenIds: readonly string[]): void;
}

const SEARCH_FROM = 16;
const MOST_SHOWN = 200;

/** Any number of the members of a space. */
export function PeopleChoice({ label, hint, members, chosenIds, disabled, onChange }: PeopleChoiceProps) {
  const [query, setQuery] = useState("");
  // Those who were on the list come first; ticking somebody moves nobody.
  const [listed] = useState(new Set(chosenIds));
  const found = matching(members, query, memberWords).toSorted(
    (a, b) => Number(listed.has(b.user_id)) - Number(listed.has(a.user_id)),
  );

  return (
    <fieldset className="peopleField" disabled={disabled}>
      <legend className="fieldLabel">{label}</legend>
      {hint && <p className="fieldHint">{hint}</p>}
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
            <FaceOf name={spaceMemberName(member)} user={member.user} />
            <span>{spaceMemberName(member)}</span>
            <input
              type="checkbox"
              checked={chosenIds.includes(member.user_id)}
              onChange={({ target }) =>
                onChange(
                  target.checked ? [...chosenIds, member.user_id] : chosenIds.filter((id) => id !== member.user_id),
                )
              }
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
