import { expect, onTestFinished, test, vi } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { HISTORY, until, withGroup } from "../../conversations/testing/runningClient.ts";
import { createSharedContentLoader } from "./sharedContentLoader.ts";
import { hasMoreOf, tabCount } from "./sharedContentState.ts";

const { pavel, marina } = PEOPLE;
const COUNTS = "GET /v1/conversations/:id/shared-content-counts";

/** A chat that is not open, in which every other message has a link. */
async function withLinks(links: number) {
  const client = await withGroup(0);
  const { app, server, id, post } = client;
  const posted = Array.from({ length: links * 2 }, (_, index) => post(index % 2 ? `https://a.ru/${index}` : "Текст"));
  await until(() => client.entry()?.last_message_id === posted.at(-1)?.id);
  const loader = createSharedContentLoader(app, id);
  const state = loader.store.getState;
  return {
    ...client,
    loader,
    posted,
    state,
    start: () => onTestFinished(loader.start()),
    pages: () => server.requests(HISTORY).filter(({ query }) => query.limit === "100").length,
    filled: (count: number) => until(() => state().items.links.length === count && !state().readingHistory),
  };
}

test("the history is read only as far as the chosen tab needs", async () => {
  const { loader, start, state, pages, filled } = await withLinks(120);
  loader.selectTab("media");
  start();
  await until(() => state().counts);
  expect([pages(), state().readingHistory, tabCount(state(), "links")]).toEqual([0, false, 120]);

  loader.selectTab("links");
  await filled(50);
  expect(pages()).toBe(1);
  loader.loadMore();
  await filled(100);
  loader.loadMore();
  await filled(120);
  expect([pages(), hasMoreOf(state(), "links")]).toEqual([3, false]);
});

test("an old message that changes waits for its page, as if nothing lay between", async () => {
  const { server, id, posted, loader, start, state, filled } = await withLinks(120);
  loader.selectTab("links");
  start();
  await filled(50);
  const counted = server.requests(COUNTS).length;
  const edit = `PATCH /v1/conversations/${id}/messages/${posted[1]?.id}`;
  await server.request(marina.id, edit, { body: "https://b.ru" });
  await until(() => server.requests(COUNTS).length > counted);
  expect(state().items.links).toHaveLength(50);
});

test("failed counts and a failed page can both be tried again", async () => {
  const { server, loader, start, state, filled } = await withLinks(2);
  const faults = [server.faults.refuse(COUNTS, { status: 500 }), server.faults.refuse(HISTORY, { status: 500 })];
  loader.selectTab("links");
  start();
  await until(() => state().countsError);
  faults[0]?.remove();
  loader.loadMore();
  await until(() => state().historyError && !state().countsError && !state().readingHistory);
  faults[1]?.remove();
  loader.loadMore();
  await filled(2);
  expect(state().historyError).toBe("");
});

test("a cursor that does not advance ends the load", async () => {
  const { loader, start, state, pages } = await withLinks(120);
  const send = fetch;
  vi.stubGlobal("fetch", (address: string, init?: RequestInit) => send(address.replace(/&before.*/, ""), init));
  loader.selectTab("links");
  start();
  await until(() => state().items.links.length > 0);
  loader.loadMore();
  await until(() => state().historyError);
  expect(pages()).toBe(2);
});

test("what is sent, deleted, hidden and cleared meanwhile shows in the items and their count", async () => {
  const { server, id, post, posted, loader, start, state, filled } = await withLinks(3);
  const shows = async (count: number) => {
    await filled(count);
    await until(() => tabCount(state(), "links") === count);
  };
  loader.selectTab("links");
  start();
  await shows(3);
  const sent = post("https://b.ru");
  await shows(4);
  await server.request(marina.id, `DELETE /v1/conversations/${id}/messages/${sent.id}`);
  await shows(3);
  await server.request(pavel.id, `POST /v1/conversations/${id}/messages/hide`, { message_ids: [posted[1]?.id] });
  await shows(2);
  await server.request(pavel.id, `POST /v1/conversations/${id}/clear`);
  await shows(0);
});
