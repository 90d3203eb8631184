import { useMemo, useState } from "react";
import { VirtualRows } from "../../../chats/details/VirtualRows.tsx";
import { FormGroup } from "../../../look/administration/FormRow.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { SearchField } from "../../../look/controls/SearchField.tsx";
import type { SpaceMember } from "../../../records/space.ts";
import { matching, memberWords, ROLE_NAMES, spaceMemberName } from "../../members/memberRules.ts";
import { ChosenChips, withChoice } from "../choices.tsx";
import { FaceOf } from "../../members/FaceOf.tsx";
import type { AgentFormProps } from "./agentForm.ts";

const { compare } = new Intl.Collator("ru");

/** Who may find a private agent. */
export function AccessChoice({ form, edit, locked, members }: AgentFormProps & { members: readonly SpaceMember[] }) {
  const [query, setQuery] = useState("");
  const ids = form.discoverableByUserIds;
  const chosen = new Set(ids);
  const sorted = useMemo(
    () => members.toSorted((one, other) => compare(spaceMemberName(one), spaceMemberName(other))),
    [members],
  );
  const found = useMemo(() => matching(sorted, query, memberWords), [sorted, query]);
  const foundIds = () => new Set(found.map(({ user_id }) => user_id));
  const choose = (userIds: Iterable<string>) => edit({ discoverableByUserIds: [...userIds] });
  const inBulk = { size: "small", disabled: locked || found.length === 0 } as const;

  return (
    <>
      <hr />
      <FormGroup label="Кто может находить агента" hint={`Выбрано: ${chosen.size}`}>
        <SearchField
          label="Поиск по имени"
          placeholder="Поиск по имени"
          value={query}
          disabled={locked}
          onChange={setQuery}
        />
        <ChosenChips
          names={members.filter(({ user_id }) => chosen.has(user_id)).map(spaceMemberName)}
          shown={4}
          none="Пока никто не выбран"
        />
        <div className="buttonRow">
          <Button {...inBulk} onClick={() => choose(chosen.union(foundIds()))}>
            Выбрать найденных
          </Button>
          <Button {...inBulk} variant="quiet" onClick={() => choose(chosen.difference(foundIds()))}>
            Очистить найденных
          </Button>
        </div>
        {members.length > 0 && found.length === 0 && <p className="fieldHint">Ничего не найдено.</p>}
        <VirtualRows label="Участники пространства" items={found} keyOf={({ user_id }) => user_id}>
          {(member) => (
            <div className="optionList agentAccessRow">
              <label className="choice optionPerson">
                <input
                  type="checkbox"
                  checked={chosen.has(member.user_id)}
                  disabled={locked}
                  onChange={(event) => choose(withChoice(ids, member.user_id, event.target.checked))}
                />
                <FaceOf name={spaceMemberName(member)} user={member.user} />
                <span className="recordText">
                  <strong>{spaceMemberName(member)}</strong>
                  <small>{member.role === "owner" ? "Владелец пространства" : ROLE_NAMES[member.role]}</small>
                </span>
              </label>
            </div>
          )}
        </VirtualRows>
      </FormGroup>
    </>
  );
}
