import { useCallback, useEffect, useEffectEvent, useState } from "react";
import type { FoundUser } from "../../records/search.ts";
import { apiSearchUsers } from "../endpoints/search.ts";

export interface UserSearchOptions {
  token: string | undefined;
  sessionKey: string;
  /** Names the place that searches. Another one starts without retained users. */
  scope: string;
  query: string;
  enabled?: boolean;
  search?: typeof apiSearchUsers;
}

export interface UserSearch {
  results: FoundUser[];
  /** Everybody found in this scope so far, so that people picked from an earlier answer keep their names. */
  retained: FoundUser[];
  loading: boolean;
  error: string;
  retry(): void;
}

interface SearchState {
  scopeKey: string;
  searchKey: string;
  /** Absent while the search is under way. */
  outcome?: { results: FoundUser[]; error: string };
  retained: FoundUser[];
}

const TYPING_PAUSE_MS = 250;
const MIN_QUERY_LENGTH = 2;
const RESULT_LIMIT = 20;
const SEARCH_FAILED = "Не удалось найти пользователей. Попробуйте ещё раз.";
const NOBODY: FoundUser[] = [];

export function useUserSearch(options: UserSearchOptions): UserSearch {
  const { token = "", sessionKey, scope, enabled = true, search = apiSearchUsers } = options;
  const query = options.query.trim();
  const scopeKey = token && enabled ? JSON.stringify([sessionKey, scope]) : "";
  const searchKey = scopeKey && [...query].length >= MIN_QUERY_LENGTH ? JSON.stringify([scopeKey, query]) : "";

  const [held, setState] = useState<SearchState>({ scopeKey, searchKey, retained: NOBODY });
  let state = held;
  if (held.scopeKey !== scopeKey || held.searchKey !== searchKey) {
    state = { scopeKey, searchKey, retained: held.scopeKey === scopeKey ? held.retained : NOBODY };
    setState(state);
  }

  const loading = searchKey !== "" && !state.outcome;
  const ask = useEffectEvent((signal: AbortSignal) => search(token, query, RESULT_LIMIT, { signal }));
  useEffect(() => {
    if (!loading) return;
    const request = new AbortController();
    const settle = (results: FoundUser[], error: string) => {
      if (request.signal.aborted) return;
      setState((now) =>
        now.searchKey === searchKey
          ? { ...now, outcome: { results, error }, retained: retain(now.retained, results) }
          : now,
      );
    };
    const timer = setTimeout(() => {
      ask(request.signal).then(
        (reply) => settle(reply.results ?? NOBODY, ""),
        () => settle(NOBODY, SEARCH_FAILED),
      );
    }, TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      request.abort();
    };
  }, [searchKey, loading]);

  const retry = useCallback(() => setState((now) => ({ ...now, outcome: undefined })), []);
  const { results = NOBODY, error = "" } = state.outcome ?? {};
  return { results, retained: state.retained, loading, error, retry };
}

function retain(retained: FoundUser[], results: FoundUser[]): FoundUser[] {
  return [...new Map([...retained, ...results].map((user) => [user.user_id, user])).values()];
}
