/*
 * Runs the service chat features in a client against a sample server, and checks what reaches the
 * client's state after actions by the operator, a colleague or the client of a chat. Most tests
 * start from atWork, which adds the features and waits until the queues are known; the last two
 * build their own start, because they are about that knowledge being late or absent. Effects
 * arrive asynchronously, so a test waits with until before it compares. Server faults stand in for
 * refusals, delays and lost connections.
 */
import { expect, test } from "vitest";
import { QUEUES, RESOLVED } from "../../../platform/messenger/resources/clientService/sampleQueues.ts";
import { sampleServiceChat } from "../../../platform/messenger/resources/serviceRequests/sampleRequests.ts";
import { PEOPLE, sampleId } from "../../../platform/messenger/sample/facts.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { matchesSidebarFilter } from "../../conversations/list/sidebarFilterRules.ts";
import { totalUnread } from "../../conversations/list/listViews.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { spaceFoldersFeature } from "../../conversations/spaceFolders/feature.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { serviceChatsFeature, serviceFollowing } from "./feature.ts";
import { serviceRequests } from "./serviceState.ts";

const { denis, anna, olga } = PEOPLE;
const WIND = sampleServiceChat("Северный ветер, ООО").id;
const COFFEE = sampleServiceChat("Кофейня «Зерно»").id;
const CHAT = "/v1/client-service/conversations";

async function atWork(personId?: string) {
  const { server } = await startServer();
  const client = await startClient(server, { personId });
  const { app, list } = client;
  for (const feature of [spaceFoldersFeature, serviceChatsFeature, serviceFollowing]) app.add(feature);
  // The archives come with the queues. Without this wait, a test could ask for a chat's folder
  // before the queues are known.
  await until(() => app.slice(serviceQueues).get().archives.size > 0);
  return {
    ...client,
    server,
    state: (id: string) => list().byId.get(id)?.service_state,
    // Asks the sidebar's own filter, so "in a folder" means what the user would see there. An
    // unknown chat is in none.
    isIn: (id: string, folder: { id: string }) => {
      const chat = list().byId.get(id);
      const scope = { kind: "spaceFolder", id: folder.id } as const;
      return chat !== undefined && matchesSidebarFilter(chat, { filter: "all", scope }, userFactsOf(app));
    },
    // Undefined until the chat's tickets have been read, which tests use as a sign to wait for.
    tickets: (id: string) =>
      app
        .slice(serviceRequests)
        .get()
        .requestsByChat[id]?.map(({ title }) => title),
    errorText: () => app.slice(statusLine).get().errorText,
  };
}

test("a colleague's work on one request reads that chat alone, and nothing else changes", async () => {
  const { app, server, state, list } = await atWork();
  const me = userFactsOf(app);
  const others = list().conversations.filter(({ id }) => id !== COFFEE);
  // Counts the requests for the whole conversation list and for folders, the costly readings that
  // one changed chat must not set off.
  const lists = () =>
    server.requests("GET /v1/conversations").length + server.requests("GET /v1/spaces/:id/folders").length;
  const before = lists();
  // Sent to the server directly as the colleague, so this client's own handlers have no part in
  // it.
  await server.request(denis.id, `POST ${CHAT}/${COFFEE}/responsibility/accept`);
  await until(() => state(COFFEE)?.responsible_user_id === denis.id);
  expect(lists()).toBe(before);
  // Compares identity: the facts must be the same object, not an equal one built anew.
  expect(userFactsOf(app)).toBe(me);
  expect(list().conversations.filter(({ id }) => id !== COFFEE)).toEqual(others);
});

test("a finished chat lies in the archive until its client writes again, and its folder counts what is unread", async () => {
  const { app, server, isIn, openChat, tickets, list } = await atWork();
  await openChat(WIND);
  // Waits for at least one ticket. With none, the loop below would end at once and prove nothing.
  await until(() => tickets(WIND)?.length);
  const active = () =>
    app
      .slice(serviceRequests)
      .get()
      .requestsByChat[WIND]?.find(({ status }) => status === "open");
  // One after another, since the handlers refuse an action while another is running. Looking the
  // ticket up again each time relies on the last one having changed its status in the slice.
  for (let request = active(); request; request = active()) {
    await app.do.serviceChats.handleResolveServiceRequest(WIND, request.id);
  }
  await app.do.serviceChats.handleResolveServiceChat(WIND);
  expect([isIn(WIND, QUEUES.acquiring), isIn(WIND, RESOLVED)]).toEqual([false, true]);

  // Opens another chat, so that the message for the first arrives while it isn't the one being
  // read.
  await openChat(COFFEE);
  const unread = () => totalUnread(app).byFolder[QUEUES.acquiring.id] ?? 0;
  const before = unread();
  server.post(sampleId("client Северный ветер, ООО"), WIND, "Снова нет связи");
  await until(() => isIn(WIND, QUEUES.acquiring));
  // The folder's count must grow by exactly the unread count of the chat that came back.
  expect([isIn(WIND, RESOLVED), unread() - before]).toEqual([false, list().byId.get(WIND)?.unread_count]);
});

test("a double press makes one ticket; a refused one is told, and leaves the list as it was", async () => {
  const { app, server, openChat, tickets, errorText } = await atWork();
  await openChat(COFFEE);
  await until(() => tickets(COFFEE));
  // Whoever has gone on to the next client by then.
  await openChat(WIND);
  // Names its chat explicitly, though another one is open by now.
  const create = () => app.do.serviceChats.handleCreateServiceRequest(COFFEE, "Договор");
  // Both calls start before an answer can come, so the second meets the flag of the first and
  // gives false.
  await Promise.all([create(), create()]);
  const made = tickets(COFFEE);
  // The title stands first, and its last occurrence is also at index 0, so there is exactly one.
  expect([made?.[0], made?.lastIndexOf("Договор")]).toEqual(["Договор", 0]);
  server.faults.refuse(`POST ${CHAT}/:id/requests`, { status: 500, times: 1 });
  expect(await create()).toBe(false);
  // The titles must equal those from before the refusal: a ticket is listed once the server has
  // answered, not in advance.
  expect([errorText(), tickets(COFFEE)]).toEqual(["Сервер временно недоступен.", made]);
});

test("a chat that is moved out of the user's sight closes, also when no event says so", async () => {
  const { app, server, openChat, open, list } = await atWork(olga.id);
  await openChat(COFFEE);
  // New sockets are refused before the present one is cut, so that a reconnect can't bring the
  // event after all. What remains is the reading that the move handler starts itself.
  server.sockets.refuse();
  server.sockets.cut(olga.id);
  await app.do.serviceChats.handleMoveChatToQueue(COFFEE, QUEUES.premium.id);
  // An empty id means that no chat is open.
  await until(() => open().activeConversationId === "");
  expect(list().byId.has(COFFEE)).toBe(false);
});

test("a queue whose list was refused is asked again when one of its chats is opened", async () => {
  // Doesn't use atWork, which would wait for the very queues that are refused here.
  const { server } = await startServer();
  const QUEUE_LIST = "GET /v1/client-service/spaces/:id/queues";
  server.faults.refuse(QUEUE_LIST, { status: 404, times: 1 });
  server.faults.delay(QUEUE_LIST, 300, { times: 1 });
  const { app, openChat } = await startClient(server, { personId: anna.id });
  for (const feature of [spaceFoldersFeature, serviceChatsFeature, serviceFollowing]) app.add(feature);
  // The first request has gone out, but its delayed refusal isn't waited for before the chat is
  // opened.
  await until(() => server.requests(QUEUE_LIST).length === 1);
  await openChat(sampleServiceChat("Ирина Лаврова").id);
  // The fault holds for one request, so the archives can be filled only by a later one.
  await until(() => app.slice(serviceQueues).get().archives.size > 0);
});

test("the tickets of an open chat are read also when no folder is known to be a queue", async () => {
  const { server } = await startServer();
  const { app, openChat } = await startClient(server);
  // The folders feature is left out, so following has to wake because a service chat is open.
  for (const feature of [serviceChatsFeature, serviceFollowing]) app.add(feature);
  await openChat(WIND);
  // An empty list would do as well, since an array is truthy. What counts is that the tickets were
  // read.
  await until(() => app.slice(serviceRequests).get().requestsByChat[WIND]);
});
