import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { stubServer } from "../../core/testing/stubServer.ts";
import type { MeetingRecap } from "../../records/recap.ts";
import type { AuthSession } from "../../records/session.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { sessionState } from "../../session/sessionState.ts";
import { RecapDocument } from "./recapDocuments.ts";

const recap = (fields: Partial<MeetingRecap>): MeetingRecap => ({
  version: 1,
  revision: "1",
  title: "Статус",
  date: "",
  turns: [],
  participants: [],
  recap: { overview: "", topics: [] },
  ...fields,
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Павел looks at one recap. */
function openDocument() {
  const server = stubServer();
  const app = createAppRuntime([]);
  app.beginAccount("pavel");
  app.slice(sessionState).set({ session: { accessToken: "token", user: { id: "pavel" } } as AuthSession });
  const held = new RecapDocument(app, "file");
  const leave = held.join();
  const answer = async (...reply: Parameters<Awaited<ReturnType<typeof server.next>>["answer"]>) => {
    (await server.next()).answer(...reply);
    await vi.advanceTimersByTimeAsync(0);
    return held.store.getState();
  };
  return { server, held, leave, answer, wait: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000) };
}

test("a recap is read until its summary is written, and stays through failures and a refused login", async () => {
  const { server, held, answer, wait } = openDocument();
  expect((await answer(recap({ summary_status: "processing" }))).doc?.summary_status).toBe("processing");
  await wait(5);
  expect(await answer({}, { status: 503 })).toMatchObject({ doc: { revision: "1" }, settled: true });
  await wait(29);
  expect(server.requests).toHaveLength(2);
  await wait(1);
  expect((await answer({}, { status: 401 })).doc?.revision).toBe("1");
  await wait(30);
  expect((await answer(recap({ revision: "2" }))).doc?.revision).toBe("2");
  await wait(600);
  expect(server.requests).toHaveLength(4);

  held.readAnew();
  expect(held.store.getState()).toMatchObject({ doc: { revision: "2" }, settled: false });
  expect(await answer({}, { status: 404 })).toEqual({ doc: null, settled: true });
});

test("nothing is read for somebody who has left, and one reading serves all", async () => {
  const { server, held, leave, wait } = openDocument();
  const leaveToo = held.join();
  expect(leave()).toBe(false);
  const { init } = await server.next();
  expect(leaveToo()).toBe(true);
  expect(init.signal?.aborted).toBe(true);
  await wait(600);
  expect(server.requests).toHaveLength(1);
});
