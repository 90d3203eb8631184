import type { WebSearchResult } from "../../shared/desktop/bridge.ts";
import { asList, asRecord, asText, clamp, isFiniteNumber, trimmedText } from "../../shared/untrusted.ts";
import { createBridgeAbortController } from "../apiBridge/progressTimer.ts";
import type { HostFacts } from "../hostState.ts";

/** Asks the configured search service from the user's own computer. It is not our server, and gets no token. */
export async function searchWebFromDesktopDevice(
  { settings, fetch }: Pick<HostFacts, "settings" | "fetch">,
  request: unknown,
): Promise<{ results: WebSearchResult[] }> {
  const fields = asRecord(request);
  if (!settings.DESKTOP_WEB_SEARCH_URL || !trimmedText(fields.query)) return { results: [] };

  const url = searchAddress(settings.DESKTOP_WEB_SEARCH_URL, fields);
  const timer = createBridgeAbortController("Desktop web search", settings.DESKTOP_BRIDGE_REQUEST_TIMEOUT_MS);
  const response = await fetch(url, {
    headers: { Accept: "application/json" },
    signal: timer.signal,
    redirect: "error",
    credentials: "omit",
  }).finally(timer.cleanup);
  return { results: response.ok ? normalizeDesktopSearchResults(await response.json()) : [] };
}

function searchAddress(service: string, { query, language, category, limit }: Record<string, unknown>): string {
  const url = new URL(service);
  url.searchParams.set("q", trimmedText(query));
  url.searchParams.set("format", "json");
  url.searchParams.set("language", trimmedText(language) || "ru-RU");
  if (trimmedText(category)) url.searchParams.set("categories", trimmedText(category));
  if (isFiniteNumber(limit) && limit > 0) url.searchParams.set("count", String(clamp(Math.trunc(limit), 1, 10)));
  return url.href;
}

function normalizeDesktopSearchResults(payload: unknown): WebSearchResult[] {
  return asList(asRecord(payload).results ?? payload)
    .map(asRecord)
    .map(({ title, url, content, snippet, engine }) => ({
      title: asText(title),
      url: asText(url),
      snippet: typeof content === "string" ? content : asText(snippet),
      engine: asText(engine),
    }))
    .filter(({ title, url }) => title && url);
}
