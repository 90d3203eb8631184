import { expect, onTestFinished, test, vi } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startMessengerServer } from "../../../platform/messenger/server.ts";
import { VIRTUALIZED_HISTORY_ENABLED } from "../../core/config/buildSettings.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { sessionFeature } from "../../session/feature.ts";
import { restoreSavedSession } from "../../session/lifecycle/sessionStart.ts";
import { saveSession } from "../../session/record/sessionStore.ts";
import { shellFeature } from "../../shell/feature.ts";
import { realtimeFeature } from "../../shell/realtime/feature.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { draftRepository } from "../drafts/draftStore.ts";
import { draftsFeature } from "../drafts/feature.ts";
import { conversationsFeature } from "../feature.ts";
import { openConversation } from "../history/openConversation.ts";
import { conversationList } from "../list/conversationList.ts";
import { listLoads } from "../list/listLoading.ts";
import { isConnected } from "../../session/login.ts";
import { sendingFeature } from "../sending/feature.ts";
import { memoryDrafts } from "./memoryDrafts.ts";

export type LocalServer = Awaited<ReturnType<typeof startMessengerServer>>;

/** For what a build does that has no database for its history, and keeps the chats opened last in the web storage. */
export const testOfWebStorage = test.skipIf(VIRTUALIZED_HISTORY_ENABLED);

export const HISTORY = "GET /v1/conversations/:id/messages";
export const LIST = "GET /v1/conversations";

export function storageOver(stored: Map<string, string>): Omit<Storage, "clear"> {
  return {
    get length() {
      return stored.size;
    },
    key: (index: number) => [...stored.keys()][index] ?? null,
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  };
}

/** The local server, and just enough of a page around it for the client's data layer to run in Node. */
export async function startServer() {
  const server = await startMessengerServer({ answers: false });
  const stored = new Map<string, string>();
  const location = new URL(server.origin);
  const nodeFetch = fetch;
  vi.stubGlobal("location", location);
  vi.stubGlobal("window", Object.assign(new EventTarget(), { location, innerWidth: 1280 }));
  // Nobody types here.
  vi.stubGlobal("addEventListener", () => {});
  vi.stubGlobal("requestAnimationFrame", () => 0);
  vi.stubGlobal("fetch", (address: string, init?: RequestInit) => nodeFetch(new URL(address, location), init));
  vi.stubGlobal("localStorage", storageOver(stored));
  onTestFinished(async () => {
    await server.close();
    vi.unstubAllGlobals();
  });
  return { server, stored };
}

/** Signed in, with the list loaded and the socket open. After a restart, pass the `drafts` of the client before. */
export async function startClient(
  server: LocalServer,
  { drafts = memoryDrafts(), personId = PEOPLE.pavel.id as string } = {},
) {
  const app = createAppRuntime([
    { ...sessionFeature, effects: sessionFeature.effects?.filter(({ id }) => !/theme|restore|conference/i.test(id)) },
    { handlers: shellFeature.handlers },
    conversationsFeature,
    draftsFeature,
    sendingFeature,
    realtimeFeature,
  ]);
  Object.assign(app.resource(draftRepository), drafts);
  const open = () => app.slice(openConversation).get();
  const list = () => app.slice(conversationList).get();

  async function settled() {
    await until(() => open().presentationReady && !open().loadingMessages);
    // What follows from the messages is a task behind them.
    app.hurryEffects();
  }

  async function signIn(userId: string) {
    saveSession(server.mintSession(userId));
    await restoreSavedSession(app);
    await until(() => list().listLoaded && isConnected(app));
    await until(() => !app.resource(listLoads).precedesSocket && !app.resource(listLoads).flight);
  }

  app.start();
  onTestFinished(() => {
    app.stop();
    app.endAccount();
  });
  await signIn(personId);
  // Only a page reads them by itself.
  await app.do.drafts.retryDraftStorage();
  return {
    app,
    drafts,
    open,
    list,
    signIn,
    settled,
    bodies: () => open().openWindow.messages.map(({ body }) => body),
    send(body: string) {
      app.do.drafts.applyComposerSnapshot({ body, mentions: [] });
      return app.do.sending.sendComposerMessage();
    },
    async openChat(id: string) {
      await app.do.opening.openListConversation(id);
      await settled();
    },
  };
}

/** A running client of Pavel's, and a group with Marina in which he has not read the last `unread` messages. */
export async function withGroup(history: number, unread = 0) {
  const { pavel, marina } = PEOPLE;
  const { server, stored } = await startServer();
  const { id } = server.createGroup({ title: "Группа", memberIds: [pavel.id, marina.id], history, unread });
  const client = await startClient(server);
  return {
    ...client,
    server,
    stored,
    id,
    entry: () => client.list().byId.get(id),
    post: (body: string) => server.post(marina.id, id, body),
    idOf: (number: number) => server.messages(id).find(({ body }) => body === `Сообщение ${number}`)?.id ?? "",
    errorText: () => client.app.slice(statusLine).get().errorText,
  };
}

export function until(condition: () => unknown): Promise<void> {
  return expect.poll(condition, { interval: 10, timeout: 15_000 }).toBeTruthy();
}

/** The bodies of a generated history. */
export function numbered(first: number, last: number): string[] {
  return Array.from({ length: last - first + 1 }, (_, index) => `Сообщение ${first + index}`);
}
