import { useEffect, useEffectEvent, useRef, useState } from "react";
import { apiPostSecurePreview } from "../../../core/endpoints/attachments.ts";
import type {
  PreviewSearchPage,
  PreviewSearchRequest,
  PreviewSearchResult,
  SecurePreviewManifest,
} from "../../../records/securePreview.ts";

export interface PreviewSearch {
  /** Whether the server gives results to step through. Without them, what is loaded is still marked. */
  readonly navigable: boolean;
  readonly activeResult: PreviewSearchResult | undefined;
  readonly failed: boolean;
  readonly loading: boolean;
  readonly position: number;
  readonly total: number;
  next(): void;
  previous(): void;
}

interface SearchInputs extends Pick<PreviewSearchRequest, "query" | "scope"> {
  manifest: SecurePreviewManifest;
  accessToken: string;
}

interface SearchState {
  query: string;
  page?: PreviewSearchPage;
  index: number;
  status: "loading" | "done" | "failed";
}

const DEBOUNCE_MS = 250;
const PAGE_SIZE = 100;

export function useSecurePreviewSearch({ manifest, accessToken, query, scope }: SearchInputs): PreviewSearch {
  const endpoint = manifest.capabilities.searchNavigation ? manifest.searchEndpoint : undefined;
  const fresh: SearchState = { query, index: 0, status: endpoint && query ? "loading" : "done" };
  const [state, setState] = useState(fresh);
  if (state.query !== query) setState(fresh);
  const { page, index, status } = state;
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const inFlight = useRef<AbortController>(undefined);

  async function request(direction: PreviewSearchRequest["direction"], cursor?: string) {
    if (!endpoint || !query || inFlight.current) return;
    clearTimeout(timer.current);
    const { signal } = (inFlight.current = new AbortController());
    setState({ ...state, status: "loading" });
    const body = { query, scope, direction, cursor: cursor || undefined, limit: PAGE_SIZE };
    let outcome: SearchState;
    try {
      const found = await apiPostSecurePreview(accessToken, endpoint, body, signal);
      outcome = { query, page: found, index: direction === "forward" ? 0 : found.results.length - 1, status: "done" };
    } catch (error) {
      if (!signal.aborted) console.warn("[secure-preview] search failed", error);
      outcome = { ...state, status: "failed" };
    }
    if (signal.aborted) return;
    inFlight.current = undefined;
    setState(outcome);
  }

  /** Beyond the last page there is no cursor, and a request without one begins at the other end. */
  function step(by: 1 | -1) {
    if (inFlight.current) return;
    if (page?.results[index + by]) setState({ ...state, index: index + by, status: "done" });
    else if (by > 0) void request("forward", page?.nextCursor);
    else void request("backward", page?.previousCursor);
  }

  const start = useEffectEvent(() => request("forward"));
  useEffect(() => {
    timer.current = setTimeout(start, DEBOUNCE_MS);
    return () => {
      clearTimeout(timer.current);
      inFlight.current?.abort();
      inFlight.current = undefined;
    };
  }, [endpoint, query, scope]);

  const activeResult = page?.results[index];
  return {
    navigable: Boolean(endpoint),
    activeResult,
    failed: status === "failed",
    loading: status === "loading",
    position: page && activeResult ? page.startPosition + index : 0,
    total: page?.total ?? 0,
    next: () => step(1),
    previous: () => step(-1),
  };
}
