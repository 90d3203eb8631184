import { expect, test, vi } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { withGroup } from "../../conversations/testing/runningClient.ts";
import { speak } from "../../look/status/speak.ts";
import { notificationsFeature } from "./feature.ts";

vi.mock(import("../../look/status/speak.ts"), () => ({ speak: vi.fn() }));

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
