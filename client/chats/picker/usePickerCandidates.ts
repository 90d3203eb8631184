import { useEffect, useEffectEvent, useMemo, useState } from "react";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { apiListVirtualUsers } from "../../core/endpoints/agents.ts";
import { useSpaceRoster } from "../../core/permissions/useSpaceRoster.ts";
import { useUserSearch } from "../../core/userSearch/useUserSearch.ts";
import type { VirtualUser } from "../../records/agent.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { memberSelection } from "./memberSelection.ts";
import { matchesPickerQuery, memberPickerCandidates } from "./pickerCandidates.ts";
import { useSearchSession } from "./useSearchSession.ts";

export type PickerCandidates = ReturnType<typeof usePickerCandidates>;

/** The people who match the picker's query, with the state of the two loads that bring them. */
export function usePickerCandidates(spaceId: string | undefined) {
  const app = useApp();
  const me = useUserFacts();
  const session = useSearchSession();
  const query = useSlice(memberSelection, (state) => state.memberPickerQuery);
  const matches = useSlice(contactDiscovery, (state) => state.contactsResult?.matched_users);
  // Only the first load counts: an incoming message must not sort everybody anew.
  const listLoaded = useSlice(conversationList, (list) => list.listLoaded);
  const chats = useMemo(() => (listLoaded ? app.slice(conversationList).get().conversations : []), [app, listLoaded]);
  const rosterStatus = useSpaceRoster({ ...session, userId: me.userId, spaceId });
  const agents = useListedAgents(session.token, spaceId);
  const searchStatus = useUserSearch({ ...session, scope: "member-picker", query });

  const members = rosterStatus.roster?.members;
  const { results, retained } = searchStatus;
  const everybody = useMemo(() => {
    const found = [...(matches ?? []), ...retained];
    return memberPickerCandidates({ roster: members ?? [], chats, found, agents }, me);
  }, [members, chats, matches, retained, agents, me]);
  const candidates = useMemo(() => {
    const hits = new Set(results.map(({ user_id }) => user_id));
    const matchesQuery = matchesPickerQuery(query);
    return everybody.filter((candidate) => hits.has(candidate.id) || matchesQuery(candidate));
  }, [everybody, results, query]);

  return { candidates, inSpace: Boolean(spaceId), rosterStatus, searchStatus };
}

function useListedAgents(token: string, spaceId: string | undefined): readonly VirtualUser[] {
  const [agents, setAgents] = useState<readonly VirtualUser[]>([]);
  const read = useEffectEvent((id: string) => apiListVirtualUsers(token, id));
  useEffect(() => {
    if (!spaceId) return;
    let wanted = true;
    read(spaceId).then(
      ({ virtual_users }) => wanted && setAgents(virtual_users ?? []),
      // Not every member may list them; those in the roster are offered all the same.
      (error: unknown) => console.warn("[picker] the agents of the space were not listed", error),
    );
    return () => void (wanted = false);
  }, [spaceId]);
  return agents;
}
