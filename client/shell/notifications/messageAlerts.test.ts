import { expect, test, vi } from "vitest";
import { sampleServiceChat } from "../../../platform/messenger/resources/serviceRequests/sampleRequests.ts";
import { PEOPLE, sampleId } from "../../../platform/messenger/sample/facts.ts";
import { withGroup } from "../../conversations/testing/runningClient.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { speak } from "../../look/status/speak.ts";
import { notificationsFeature } from "./feature.ts";

vi.mock(import("../../look/status/speak.ts"), () => ({ speak: vi.fn() }));

test("a colleague's client rings nobody else, and what is deleted for all leaves the system's notifications", async () => {
  const { app, server, id, post } = await withGroup(1);
  const shown: string[] = [];
  const show = vi.fn(function (_title: string, { body = "" }: NotificationOptions) {
    shown.push(body);
    return { close: () => shown.splice(shown.indexOf(body), 1) };
  });
  vi.stubGlobal("Notification", Object.assign(show, { permission: "granted" }));
  app.add({ hears: notificationsFeature.hears, events: notificationsFeature.events });
  app.slice(layout).set({ isBackground: true });

  const client = "Тимофей Кузнецов";
  server.post(sampleId(`client ${client}`), sampleServiceChat(client).id, "Ответьте!");
  const message = post("Зарплаты");
  await expect.poll(() => shown, { timeout: 5000 }).toEqual([expect.stringContaining("Зарплаты")]);
  await server.request(PEOPLE.marina.id, `DELETE /v1/conversations/${id}/messages/${message.id}`);
  await expect.poll(() => shown).toEqual([]);
});

test("the newest message of the open chat is said with its author, an own one never", async () => {
  const { app, id, openChat, post, send, bodies } = await withGroup(1);
  app.add({ hears: notificationsFeature.hears });
  await openChat(id);
  for (const body of ["Раз", "Два", "Три"]) post(body);
  await expect.poll(bodies).toContain("Три");
  await send("Своё");
  await expect.poll(() => vi.mocked(speak).mock.calls).toEqual([[`${PEOPLE.marina.name}: Три`]]);
  expect(bodies()).toContain("Своё");
});
