import { useMemo, useState } from "react";
import { SearchField } from "../../../look/controls/SearchField.tsx";
import { SearchGlyph } from "../../../look/icons/glyphs.ts";
import { EmptyState } from "../../../look/status/EmptyState.tsx";
import { VirtualRows } from "../../details/VirtualRows.tsx";
import type { GroupFacts } from "./GroupFacts.ts";
import { membersByName, membersMatching } from "./memberOrder.ts";
import { MemberRow } from "./MemberRow.tsx";

const SEARCHED_ABOVE = 8;

export function MembersTab({ group }: { group: GroupFacts }) {
  const { members } = group;
  const [query, setQuery] = useState("");
  const shown = useMemo(() => membersByName(membersMatching(members, query)), [members, query]);
  return (
    <>
      {/* Also while it holds a text: the group may shrink under a search, which must not stay on unseen. */}
      {(members.length > SEARCHED_ABOVE || query) && (
        <SearchField label="Найти участника" placeholder="Имя или номер телефона" value={query} onChange={setQuery} />
      )}
      <VirtualRows label="Участники по алфавиту" items={shown} keyOf={({ user_id }) => user_id}>
        {(member) => <MemberRow group={group} member={member} />}
      </VirtualRows>
      {shown.length === 0 && <EmptyState role="status" icon={SearchGlyph} title="Участники не найдены" />}
    </>
  );
}
