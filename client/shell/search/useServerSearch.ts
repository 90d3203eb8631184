import { useEffect, useMemo, useState } from "react";
import { searchUsersByPhone } from "../../chats/newChat/searchUsersByPhone.ts";
import { layoutTolerantQueryVariants, matchesQueryVariants } from "../../conversations/display/layoutTolerantQuery.ts";
import type { Viewer } from "../../conversations/display/viewer.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiSearchMessages, apiSearchPublicServiceSpaces, apiSearchSpaceMembers } from "../../core/endpoints/search.ts";
import { useUserSearch } from "../../core/userSearch/useUserSearch.ts";
import type { FoundUser } from "../../records/search.ts";
import { personLabel, SERVICE_LIMIT, SIDEBAR_MEMBER_SEARCH_LIMIT, type FoundPeople } from "./searchEntries.ts";

type Source<T> = (token: string, text: string) => Promise<T[] | undefined>;

const PAUSE_MS = 250;
const MESSAGE_LIMIT = 6;

/** What only the server can find. The sources answer and fail each by itself. */
export function useServerSearch(query: string, { accessToken: token, userId }: Viewer) {
  const userSearch = useUserSearch({ token, sessionKey: userId, scope: "sidebar", query });
  const messages = useSource(searchMessages, token, query);
  const members = useSource(searchSpaceMembers, token, query);
  const byPhone = useSource(searchUsersByPhone, token, query);
  const services = useSource(searchServices, token, query);

  const people = useMemo((): FoundPeople => {
    // Until the next answer, those of the last one stay who still fit, so that rows don't blink with every key.
    const variants = layoutTolerantQueryVariants(query);
    const fits = (member: FoundUser) => !members.loading || matchesQueryVariants(personLabel(member), variants);
    return {
      members: members.results.filter(fits),
      users: [...(byPhone.loading ? [] : byPhone.results), ...userSearch.results],
    };
  }, [query, members.results, members.loading, byPhone.results, byPhone.loading, userSearch.results]);

  return { people, userSearch, messages, services };
}

/** While it is loading, the results are those of an earlier text. */
function useSource<T>(source: Source<T>, token: string, text: string) {
  const [answer, setAnswer] = useState({ text: "", results: [] as T[], failed: false });
  useEffect(() => {
    let isWanted = true;
    const timer = setTimeout(async () => {
      const outcome = await source(token, text).then(
        (results) => ({ results: results ?? [], failed: false }),
        () => ({ results: [], failed: true }),
      );
      if (isWanted) setAnswer({ text, ...outcome });
    }, PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [source, token, text]);
  return { results: answer.results, failed: answer.failed, loading: answer.text !== text };
}

async function searchMessages(token: string, text: string) {
  return (await apiSearchMessages(token, text, { limit: MESSAGE_LIMIT, includeDiscussions: CHANNELS_ENABLED })).results;
}

async function searchServices(token: string, text: string) {
  return (await apiSearchPublicServiceSpaces(token, text, SERVICE_LIMIT)).results;
}

async function searchSpaceMembers(token: string, text: string) {
  return (await apiSearchSpaceMembers(token, text, SIDEBAR_MEMBER_SEARCH_LIMIT)).results;
}
