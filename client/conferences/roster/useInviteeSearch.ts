import { useCallback } from "react";
import { searchUsersByPhone } from "../../chats/newChat/searchUsersByPhone.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { apiSearchSpaceMembers } from "../../core/endpoints/search.ts";
import type { FoundUser } from "../../records/search.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { contactBook, contactNameOf } from "../../session/contacts/contactBook.ts";
import { withContactName } from "../../session/contacts/withContactName.ts";
import { currentUserId } from "../../session/login.ts";
import { useTypedSearch } from "../../session/useTypedSearch.ts";

const MEMBER_LIMIT = 30;

/** Whom the user may want in the meeting: the whole address book before anything is typed. */
export function useInviteeSearch(query: string) {
  const app = useApp();
  const search = useCallback(
    async (token: string, text: string) => withContacts(app, text, await findPeople(token, text)),
    [app],
  );
  const { results, loading, failed, retry } = useTypedSearch(search, query);
  return { people: loading ? [] : results, isSearching: loading, failed: !loading && failed, retry };
}

/**
 * Adds those whom the user knows by that name; the server may know them only by another. Nobody rings an agent: the
 * chats tell who is one, and have the pictures that the address book lacks.
 */
export function withContacts(app: AppRuntime, query: string, found: readonly FoundUser[]): FoundUser[] {
  const { contactsByUserId } = app.slice(contactBook).get();
  const { conversations } = app.slice(conversationList).get();
  const peers = new Map(conversations.filter(({ type }) => type === "dm").map((chat) => [chat.peer_user_id, chat]));
  const matches = queryMatcher(query);
  const known = Object.keys(contactsByUserId)
    .filter((id) => matches(contactNameOf(contactsByUserId, id)))
    .map((user_id): FoundUser => ({ user_id }));
  return [...new Map([...known, ...found].map((user) => [user.user_id, user])).values()]
    .filter(({ user_id }) => user_id !== currentUserId(app) && !peers.get(user_id)?.peer_is_virtual)
    .map((user) => withContactName({ avatar_url: peers.get(user.user_id)?.avatar_url, ...user }, contactsByUserId));
}

async function findPeople(token: string, query: string): Promise<FoundUser[]> {
  const [{ results: members = [] }, byPhone] = await Promise.all([
    query.trim() ? apiSearchSpaceMembers(token, query.trim(), MEMBER_LIMIT) : { results: [] },
    searchUsersByPhone(token, query),
  ]);
  return [...members, ...byPhone];
}
