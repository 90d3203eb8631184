import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { DesktopEvent } from "../../shared/desktop/bridge.ts";
import type { CallPresence } from "../../shared/desktop/callPresence.ts";
import { chatHeading, chatRow, clickAndLeave, type DesktopWindow, MINI_WINDOW, test } from "../harness/desktop.ts";

const CALL: CallPresence = {
  sessionType: "call",
  sessionId: "7",
  joined: true,
  incoming: false,
  microphoneMuted: false,
  cameraEnabled: false,
  screenSharing: false,
  screenShareLifecycleState: "idle",
};

function reportCall({ page }: DesktopWindow, callPresence: CallPresence | null) {
  return page.evaluate((update) => velmoDesktop?.updateTrayState(update), {
    hasActiveCall: !!callPresence,
    callPresence,
  });
}

/** Returns the reader of what the window's page hears from now on. */
async function listen({ page }: DesktopWindow) {
  const heard = await page.evaluateHandle(() => {
    const events: DesktopEvent[] = [];
    velmoDesktop?.subscribe((event) => events.push(event));
    return events;
  });
  return async (channel: DesktopEvent["channel"]) =>
    (await heard.jsonValue()).filter((event) => event.channel === channel).map(({ payload }) => payload);
}

/** Under test every page believes that it is seen, whatever becomes of its window. */
function setHidden({ page }: DesktopWindow, hidden: boolean) {
  return page.evaluate((value) => {
    Object.defineProperty(document, "hidden", { value, configurable: true });
  }, hidden);
}

test("closed into the tray it keeps counting and notifying, comes back, and quits from the menu", async ({
  server,
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { controls } = app;
  await chatRow(main, CHATS.pavelMarina.title).click();
  await chatHeading(main, CHATS.pavelMarina.title).waitFor();
  await expect.poll(async () => (await controls.records()).badgeCount).toBeGreaterThan(0);
  const { badgeCount: unread } = await controls.records();

  const heard = await listen(main);
  await setHidden(main, true);
  await controls.closeWindow(main.id);
  await expect.poll(() => heard("lifecycle")).toContainEqual({ kind: "window-hidden" });
  // The open chat is out of sight, so its message is news and stays unread.
  server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "Ты тут?");
  await expect.poll(controls.notifications).toEqual([{ title: PEOPLE.marina.name, body: "Ты тут?" }]);
  await expect.poll(controls.records).toMatchObject({ badgeCount: unread + 1, trayToolTip: `(${unread + 1}) Велмо` });

  await setHidden(main, false);
  await controls.clickTray();
  expect(await main.state()).toMatchObject({ visible: true, focused: true });
  await expect.poll(controls.records).toMatchObject({ badgeCount: unread });

  await controls.chooseInMenu("tray", "Выйти");
  expect(await app.exited).toBe(0);
  await expect.poll(() => server.sockets.count(PEOPLE.pavel.id)).toBe(0);
});

test("a click on a notification brings the window out and opens its chat", async ({ server, openDesktop }) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  await app.controls.minimizeWindow(main.id);
  server.post(PEOPLE.marina.id, CHATS.launch.id, "**Срочно** нужен макет");
  await expect
    .poll(app.controls.notifications)
    .toEqual([{ title: CHATS.launch.title, body: `${PEOPLE.marina.name}: Срочно нужен макет` }]);

  await app.controls.clickNotification(0);
  await chatHeading(main, CHATS.launch.title).waitFor();
  await main.page.getByRole("region", { name: "Переписка" }).getByText("нужен макет").waitFor();
  expect(await main.state()).toMatchObject({ focused: true });
});

test("a crashed page comes back signed in, and so does the socket after the computer slept", async ({
  server,
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  await app.controls.crashPage(main.id);
  const reloaded = await app.window();
  expect(reloaded.id).toBe(main.id);
  await chatRow(reloaded, CHATS.launch.title).waitFor();
  await expect.poll(() => server.sockets.count(PEOPLE.pavel.id)).toBe(1);

  // After sleep a socket looks open though it is dead, so the client must replace one that seems well.
  await Promise.all([reloaded.page.waitForEvent("websocket"), app.controls.firePowerEvent("resume")]);
  server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "С возвращением");
  await reloaded.page.locator(".chatRow").getByText("С возвращением").waitFor();
});

test("full screen, asked for by the client or by an element, fills the display and gives the size back", async ({
  startDesktop,
}) => {
  const main = await (await startDesktop()).window();
  const heard = await listen(main);
  const width = () => main.page.evaluate(() => innerWidth);
  expect(await width()).toBe(1480);

  expect(await main.page.evaluate(() => velmoDesktop?.toggleWindowFullscreen())).toEqual({
    ok: true,
    fullScreen: true,
  });
  await expect.poll(width).toBe(1920);
  expect(await main.page.evaluate(() => velmoDesktop?.setWindowFullscreen(false))).toEqual({
    ok: true,
    fullScreen: false,
  });
  await expect.poll(width).toBe(1480);

  await main.page.evaluate(() => document.body.requestFullscreen());
  await expect.poll(main.state).toMatchObject({ fullScreen: true });
  await main.page.evaluate(() => document.exitFullscreen());
  await expect.poll(width).toBe(1480);
  const kinds = ["enter-full-screen", "leave-full-screen", "enter-full-screen", "leave-full-screen"];
  await expect.poll(() => heard("lifecycle")).toEqual(kinds.map((kind) => ({ kind })));
});

test("the compact window shows a call while the main one is away, outlives a crash, and goes with the call", async ({
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { controls } = app;
  const heard = await listen(main);
  await reportCall(main, CALL);
  expect(await controls.windows()).toHaveLength(1);

  await controls.closeWindow(main.id);
  const crashing = await app.window(MINI_WINDOW);
  const bounds = { x: 1524, y: 540, width: 380, height: 300 };
  expect(await crashing.state()).toMatchObject({ visible: true, focused: false, onTop: true, bounds });
  await expect.poll(async () => (await heard("call-frame-tick")).length).toBeGreaterThan(2);

  await controls.crashPage(crashing.id);
  const mini = await app.window(MINI_WINDOW);
  expect(await mini.page.evaluate(() => velmoDesktop?.getState())).toMatchObject({
    miniMode: true,
    callPresence: CALL,
  });

  await mini.page.evaluate(() =>
    velmoDesktop?.dispatchCallAction({ action: "toggle-camera", sessionType: "call", sessionId: "7" }),
  );
  await controls.chooseInMenu("tray", "Завершить звонок");
  await expect
    .poll(() => heard("tray-action"))
    .toMatchObject([
      { action: "toggle-camera", callId: "7" },
      { action: "hangup", callId: "7" },
    ]);

  await reportCall(main, null);
  await expect.poll(controls.windows).toMatchObject([{ id: main.id, visible: true }]);
});

test("an update that has arrived is offered, and installing it starts the application again", async ({
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const firstProcess = app.process();
  await app.controls.reportUpdate({ kind: "downloaded", version: "2.0.0" });
  await clickAndLeave(main.page.getByRole("button", { name: "Обновить до 2.0.0" }));
  await expect.poll(() => app.process() !== firstProcess).toBe(true);
  await (await app.window()).page.locator(".chatRow").first().waitFor();
});
