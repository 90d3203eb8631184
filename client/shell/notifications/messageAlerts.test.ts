import { expect, test, vi } from "vitest";
import { DIGEST_CHANNEL } from "../../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { sampleServiceChat } from "../../../platform/messenger/resources/serviceRequests/sampleRequests.ts";
import { PEOPLE, sampleId } from "../../../platform/messenger/sample/facts.ts";
import { lendViewport } from "../../conversations/history/threadViewport.ts";
import { withGroup } from "../../conversations/testing/runningClient.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { speak } from "../../look/status/speak.ts";
import { notificationsFeature } from "./feature.ts";
import { withdrawReadNotices } from "./readNotices.ts";

vi.mock(import("../../look/status/speak.ts"), () => ({ speak: vi.fn() }));

test("a colleague's client rings nobody else, and what is deleted or read leaves the system's notifications", async () => {
  const { app, server, id, post } = await withGroup(1);
  const shown: string[] = [];
  const show = vi.fn(function (_title: string, { body = "" }: NotificationOptions) {
    shown.push(body);
    return { close: () => shown.splice(shown.indexOf(body), 1) };
  });
  vi.stubGlobal("Notification", Object.assign(show, { permission: "granted" }));
  app.add({
    hears: notificationsFeature.hears,
    events: notificationsFeature.events,
    effects: [withdrawReadNotices],
  });
  app.slice(layout).set({ isBackground: true });

  const client = "Тимофей Кузнецов";
  server.post(sampleId(`client ${client}`), sampleServiceChat(client).id, "Ответьте!");
  const message = post("Зарплаты");
  await expect.poll(() => shown, { timeout: 5000 }).toEqual([expect.stringContaining("Зарплаты")]);
  await server.request(PEOPLE.marina.id, `DELETE /v1/conversations/${id}/messages/${message.id}`);
  await expect.poll(() => shown).toEqual([]);

  post("Обед в час");
  await expect.poll(() => shown).toEqual([expect.stringContaining("Обед")]);
  await server.request(PEOPLE.pavel.id, `POST /v1/conversations/${id}/read`);
  await expect.poll(() => shown).toEqual([]);

  const comments = server.messages(DIGEST_CHANNEL.id)[0]?.comments?.id ?? "";
  server.post(PEOPLE.olga.id, comments, "@Павел, верно?", { mentionIds: [PEOPLE.pavel.id] });
  await expect.poll(() => shown).toEqual(["@Павел, верно?"]);
  await server.request(PEOPLE.pavel.id, `POST /v1/conversations/${comments}/read`);
  await expect.poll(() => shown).toEqual([]);

  const waiting = "Ирина Лаврова";
  server.post(sampleId(`client ${waiting}`), sampleServiceChat(waiting).id, "Вы здесь?");
  await expect.poll(() => shown).toEqual([expect.stringContaining("Вы здесь?")]);
  const accept = `POST /v1/client-service/conversations/${sampleServiceChat(waiting).id}/responsibility/accept`;
  await server.request(PEOPLE.marina.id, accept);
  await app.do.listLoading.refreshConversationListAnew({ fresh: true });
  await expect.poll(() => shown).toEqual([]);

  server.sockets.cut();
  post("Пока связи не было");
  await expect.poll(() => shown, { timeout: 5000 }).toEqual([expect.stringContaining("связи")]);
});

test("the newest message of the open chat is said with its author, an own one never", async () => {
  const { app, id, open, openChat, post, send, bodies } = await withGroup(1);
  app.add({ hears: notificationsFeature.hears });
  await openChat(id);
  const reader = { isThreadInSight: () => true, isReaderAtEnd: () => false };
  const leave = lendViewport(app, open().openWindow.generation, () => null, reader);
  for (const body of ["Раз", "Два", "Три"]) post(body);
  await expect.poll(bodies).toContain("Три");
  await send("Своё");
  await expect.poll(() => vi.mocked(speak).mock.calls).toEqual([[`${PEOPLE.marina.name}: Три`]]);
  expect(bodies()).toContain("Своё");

  // Nobody sees it behind a page, so it is announced like that of any other chat.
  leave();
  post("Четыре");
  await expect
    .poll(() => vi.mocked(speak).mock.lastCall, { timeout: 5000 })
    .toEqual([`Группа: ${PEOPLE.marina.name}: Четыре`]);
});
