import { expect, test, vi } from "vitest";
import type { HostFetch } from "../hostState.ts";
import { resolveSettings } from "../startup/settings.ts";
import { searchWebFromDesktopDevice } from "./webSearch.ts";

async function search(request: object, reply = Response.json([]), service = "https://search.example/?format=html") {
  const fetch = vi.fn<HostFetch>(async () => reply);
  const settings = resolveSettings({ VELMO_DESKTOP_WEB_SEARCH_URL: service }, {});
  const { results } = await searchWebFromDesktopDevice({ settings, fetch }, request);
  return { results, query: fetch.mock.lastCall?.[0].split("?")[1] };
}

test.each([
  [{ query: " a b ", language: " ", limit: 0 }, "format=json&q=a+b&language=ru-RU"],
  [{ query: "a", language: "en", category: "news", limit: 3.7 }, "format=json&q=a&language=en&categories=news&count=3"],
  [{ query: "a", limit: 25 }, "format=json&q=a&language=ru-RU&count=10"],
  [{ query: " " }, undefined],
])("%o asks the service for %s", async (request, query) => {
  expect((await search(request)).query).toBe(query);
});

test("results come as a list or inside a record, and need a title and an address", async () => {
  const items = [{ title: "A", url: "u", content: "c", snippet: "s" }, { title: "B", url: "" }, null];
  for (const body of [items, { results: items }]) {
    const { results } = await search({ query: "a" }, Response.json(body));
    expect(results).toEqual([{ title: "A", url: "u", snippet: "c", engine: "" }]);
  }
  expect((await search({ query: "a" }, Response.json(items, { status: 500 }))).results).toEqual([]);
  expect(await search({ query: "a" }, Response.json(items), "")).toEqual({ results: [], query: undefined });
});
