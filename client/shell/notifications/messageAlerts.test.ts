import { expect, test, vi } from "vitest";
import { startClient, withGroup } from "../../conversations/testing/runningClient.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { speak } from "../../look/status/speak.ts";
import { notificationsFeature } from "./feature.ts";

vi.mock(import("../../look/status/speak.ts"), () => ({ speak: vi.fn() }));

test("a tab behind is silent about what the one in front shows, and of two behind one tells", async () => {
  const { app: tab, server, id, openChat, post } = await withGroup(1);
  const { app: other } = await startClient(server);
  const shown: string[] = [];
  const show = vi.fn(function (_title: string, { body }: NotificationOptions) {
    shown.push(body ?? "");
  });
  vi.stubGlobal("Notification", Object.assign(show, { permission: "granted" }));
  for (const app of [tab, other]) app.add({ hears: notificationsFeature.hears });
  await openChat(id);
  other.slice(layout).set({ isBackground: true });
  post("На экране");
  await expect.poll(() => vi.mocked(speak).mock.calls, { timeout: 5000 }).toHaveLength(1);

  tab.slice(layout).set({ isBackground: true });
  for (const body of ["Раз", "Два"]) {
    post(body);
    await expect.poll(() => shown.at(-1), { timeout: 5000 }).toContain(body);
  }
  expect(shown).toEqual([expect.stringContaining("Раз"), expect.stringContaining("Два")]);
});
