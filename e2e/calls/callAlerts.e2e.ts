/*
 * Follows one incoming video call through what the desktop host knows of it: the system
 * notification and the call state it holds. Both appear while the call rings; answering removes
 * the notification and turns the state to joined, and the caller's leaving clears it.
 */
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { chatRow, test } from "../harness/desktop.ts";

const { pavel, marina } = PEOPLE;

test("the host tells of a call for as long as it rings", async ({ server, openDesktop }) => {
  const { app, main } = await openDesktop(pavel);
  const presence = () => main.page.evaluate(async () => (await velmoDesktop?.getState())?.callPresence ?? null);
  await chatRow(main, marina.name).waitFor();
  // The call starts only once the app is connected, so that the ringing can reach it.
  await expect.poll(() => server.sockets.count(pavel.id)).toBe(1);

  const { id } = await server.calls.start(marina.id, pavel.id, "video");
  await expect.poll(app.controls.notifications).toEqual([{ title: "Входящий звонок", body: `${marina.name} · видео` }]);
  await expect.poll(presence).toMatchObject({ sessionId: id, title: marina.name, incoming: true, joined: false });

  await main.page.getByRole("button", { name: "Только аудио" }).click();
  await expect.poll(app.controls.notifications).toEqual([]);
  await expect.poll(presence).toMatchObject({ incoming: false, joined: true, miniJoinToken: expect.any(String) });

  await server.calls.leave(marina.id);
  await expect.poll(presence).toBeNull();
});
