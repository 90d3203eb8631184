import { expect, test } from "vitest";
import {
  PRINT_SHOP,
  PRINT_SHOP_LINES,
} from "../../../platform/messenger/resources/serviceRequests/sampleVisitedSpace.ts";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { LIST, startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { publicServiceFeature } from "./feature.ts";
import { publicService } from "./publicServiceState.ts";

const { orders } = PRINT_SHOP_LINES;
const MESSAGES = "POST /v1/client-service/public-spaces/:id/queues/:queue/messages";

async function atPrintShop() {
  const { server } = await startServer();
  const client = await startClient(server);
  const { app } = client;
  app.add(publicServiceFeature);
  await app.do.publicService.openPublicServiceProfile(PRINT_SHOP.id);
  return { ...client, server, busy: () => app.slice(publicService).get().busyLineIds };
}

test("a request goes once for two presses, and opens the user's own chat with the line", async () => {
  const { app, server, open, bodies, settled, list, busy } = await atPrintShop();
  const send = () => app.do.publicService.sendServiceRequestMessage(orders.id, "Где тираж?");
  expect(await Promise.all([send(), send()])).toEqual([true, false]);
  await settled();
  expect([bodies(), server.requests(MESSAGES).length, busy()]).toEqual([["Где тираж?"], 1, []]);
  expect(list().byId.get(open().activeConversationId)?.title).toBe(orders.title);
  expect(app.slice(navigation).get().detailsPanel).toBeNull();
});

test("whoever goes elsewhere while a request is sent stays there, and hears of its failure", async () => {
  const { app, server, open, openChat, list, busy } = await atPrintShop();
  const held = server.faults.hold(MESSAGES);
  const sending = app.do.publicService.sendServiceRequestMessage(orders.id, "Где тираж?");
  const request = await held.next();
  await openChat(CHATS.launch.id);
  request.release();
  await sending;
  expect(open().activeConversationId).toBe(CHATS.launch.id);
  expect(list().conversations.some(({ title }) => title === orders.title)).toBe(true);

  await app.do.publicService.openPublicServiceProfile(PRINT_SHOP.id);
  server.faults.refuse(MESSAGES, { status: 500, times: 1 });
  const failing = app.do.publicService.sendServiceRequestMessage(orders.id, "Ещё раз");
  const refused = await held.next();
  await openChat(CHATS.duty.id);
  refused.release();
  await failing;
  const { errorText, notice } = app.slice(statusLine).get();
  expect([errorText, notice?.text, busy()]).toEqual(["", expect.stringContaining("Обращение не отправлено"), []]);
});

test("an entry that stands for a line opens the user's own chat there", async () => {
  const { app, server, open, list } = await atPrintShop();
  const { conversations } = await server.request<{ conversations: object[] }>(PEOPLE.pavel.id, LIST);
  const link = {
    id: "link",
    type: "group",
    open_public_space_id: PRINT_SHOP.id,
    open_public_space_folder_id: orders.id,
  };
  const fault = server.faults.prepare(LIST, { conversations: [...conversations, { ...link, space_link_id: "link" }] });
  await app.do.listLoading.refreshConversationListAnew();
  fault.remove();
  await app.do.opening.openListConversation("link");
  await until(() => list().byId.get(open().activeConversationId)?.title === orders.title);
});
