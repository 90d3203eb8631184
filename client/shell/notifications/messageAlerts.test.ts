import { expect, test, vi } from "vitest";
import { sampleServiceChat } from "../../../platform/messenger/resources/serviceRequests/sampleRequests.ts";
import { PEOPLE, sampleId } from "../../../platform/messenger/sample/facts.ts";
import { withGroup } from "../../conversations/testing/runningClient.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { notificationsFeature } from "./feature.ts";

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
