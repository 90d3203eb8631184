import { useMemo } from "react";
import { searchUsersByPhone } from "../../chats/newChat/searchUsersByPhone.ts";
import {
  askInBothLayouts,
  layoutTolerantQueryVariants,
  matchesLayoutTolerantQuery,
} from "../../conversations/display/layoutTolerantQuery.ts";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiSearchMessages, apiSearchPublicServiceSpaces, apiSearchSpaceMembers } from "../../core/endpoints/search.ts";
import { useUserSearch } from "../../core/userSearch/useUserSearch.ts";
import type { FoundUser } from "../../records/search.ts";
import { useTypedSearch } from "../../session/useTypedSearch.ts";
import { personLabel, SERVICE_LIMIT, SIDEBAR_MEMBER_SEARCH_LIMIT, type FoundPeople } from "./searchEntries.ts";

const MESSAGE_LIMIT = 6;

/** What only the server can find. The sources answer and fail each by itself. */
export function useServerSearch(query: string, { accessToken: token, userId }: UserFacts) {
  const userSearch = useUserSearch({ token, sessionKey: userId, scope: "sidebar", query });
  const messages = useTypedSearch(searchMessages, query);
  const members = useTypedSearch(searchSpaceMembers, query);
  const byPhone = useTypedSearch(searchUsersByPhone, query);
  const services = useTypedSearch(searchServices, query);

  const people = useMemo((): FoundPeople => {
    // Until the next answer, those of the last one stay who still fit, so that rows don't blink with every key.
    const variants = layoutTolerantQueryVariants(query);
    const fits = (member: FoundUser) => !members.loading || matchesLayoutTolerantQuery(personLabel(member), variants);
    return {
      members: members.results.filter(fits),
      users: [...(byPhone.loading ? [] : byPhone.results), ...userSearch.results],
    };
  }, [query, members.results, members.loading, byPhone.results, byPhone.loading, userSearch.results]);

  const loading = userSearch.loading || members.loading;
  return { people, userSearch: { ...userSearch, loading }, messages, services };
}

async function searchMessages(token: string, query: string) {
  const options = { limit: MESSAGE_LIMIT, includeDiscussions: CHANNELS_ENABLED };
  const ask = (text: string) => apiSearchMessages(token, text, options);
  return (await askInBothLayouts(query, ask, ({ results }) => results?.length)).results;
}

async function searchServices(token: string, text: string) {
  return (await apiSearchPublicServiceSpaces(token, text, SERVICE_LIMIT)).results;
}

async function searchSpaceMembers(token: string, query: string) {
  const ask = (text: string) => apiSearchSpaceMembers(token, text, SIDEBAR_MEMBER_SEARCH_LIMIT);
  return (await askInBothLayouts(query, ask, ({ results }) => results?.length)).results;
}
