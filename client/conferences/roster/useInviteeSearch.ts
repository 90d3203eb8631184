import { useCallback } from "react";
import { searchUsersByPhone } from "../../chats/newChat/searchUsersByPhone.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { apiListContacts } from "../../core/endpoints/contacts.ts";
import { apiSearchSpaceMembers } from "../../core/endpoints/search.ts";
import type { FoundUser } from "../../records/search.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { useTypedSearch } from "../../session/useTypedSearch.ts";

const MEMBER_LIMIT = 30;

/** Whom the user may want in the meeting: the whole address book before anything is typed. */
export function useInviteeSearch(query: string) {
  const app = useApp();
  const search = useCallback(
    async (token: string, text: string) => reachablePeople(app, await findPeople(token, text)),
    [app],
  );
  const { results, loading, failed, retry } = useTypedSearch(search, query);
  return { people: loading ? [] : results, isSearching: loading, failed: !loading && failed, retry };
}

/** Nobody rings an agent. The chats tell who is one, and have the pictures that the address book lacks. */
function reachablePeople(app: AppRuntime, found: readonly FoundUser[]): FoundUser[] {
  const { conversations } = app.slice(conversationList).get();
  const peers = new Map(conversations.filter(({ type }) => type === "dm").map((chat) => [chat.peer_user_id, chat]));
  return found
    .filter(({ user_id }) => user_id !== currentUserId(app) && !peers.get(user_id)?.peer_is_virtual)
    .map((user) => ({ avatar_url: peers.get(user.user_id)?.avatar_url, ...user }));
}

/** A later source knows the person better. */
async function findPeople(token: string, query: string): Promise<FoundUser[]> {
  const matches = queryMatcher(query);
  const [{ contacts = [] }, { results: members = [] }, byPhone] = await Promise.all([
    apiListContacts(token),
    query.trim() ? apiSearchSpaceMembers(token, query.trim(), MEMBER_LIMIT) : { results: [] },
    searchUsersByPhone(token, query),
  ]);
  const known = contacts
    .filter(({ display_name = "" }) => matches(display_name))
    .map(({ contact_user_id, display_name }): FoundUser => ({ user_id: contact_user_id, display_name }));
  return [...new Map([...known, ...members, ...byPhone].map((user) => [user.user_id, user])).values()];
}
