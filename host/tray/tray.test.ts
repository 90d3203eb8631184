import { expect, test } from "vitest";
import type { CallPresence } from "../../shared/desktop/callPresence.ts";
import { app, Tray } from "../testing/fakeShell.ts";
import { bridgeOf, CALL, launchSignedIn, newestWindow } from "../testing/launchHost.ts";

const labels = () => Tray.last.menu.flatMap(({ label }) => label ?? []);
const click = (label: string) => (Tray.last.menu.find((entry) => entry.label === label) as { click(): void }).click();

test.each([
  [150, "99+", "(150) Велмо", "99+"],
  [150, "", "(150) Велмо", "99"],
  [0, "3", "Велмо", ""],
])("%i unread with the label «%s» show as %s and the badge «%s»", async (unreadCount, badgeLabel, tooltip, badge) => {
  const { bridge } = await launchSignedIn({ platform: "darwin" });
  await bridge.updateTrayState({ unreadCount, badgeLabel });
  expect(Tray.last.tooltip).toBe(tooltip);
  expect(app.dock.setBadge).toHaveBeenLastCalledWith(badge);
  expect(app.setBadgeCount).toHaveBeenLastCalledWith(unreadCount);
  expect(labels().includes(`Непрочитанные сообщения: ${unreadCount}`)).toBe(unreadCount > 0);
});

test.each<[Partial<CallPresence>, string[]]>([
  [{ incoming: true }, ["Ответить с аудио", "Ответить с видео"]],
  [{ microphoneMuted: true, screenSharing: true }, ["Включить микрофон", "Включить камеру", "Остановить показ экрана"]],
  [
    { cameraEnabled: true, screenShareLifecycleState: "needs_user_action" },
    ["Выключить микрофон", "Выключить камеру", "Возобновить показ экрана"],
  ],
  [
    { screenSharing: true, screenShareLifecycleState: "needs_user_action" },
    ["Выключить микрофон", "Включить камеру", "Остановить показ экрана"],
  ],
  [
    { microphoneMuted: true, microphonePendingTargetMuted: false, cameraPendingTargetEnabled: true },
    ["Выключить микрофон", "Выключить камеру", "Показать экран"],
  ],
])("a call with %o offers %o", async (state, controls) => {
  const { bridge } = await launchSignedIn();
  await bridge.updateTrayState({ hasActiveCall: true, activeCallLabel: "Анна", callPresence: { ...CALL, ...state } });
  expect(labels().slice(1, -2)).toEqual([
    "Вернуться к звонку: Анна",
    ...controls,
    "Открыть мини-окно звонка",
    "Завершить звонок",
  ]);
});

test("an update rebuilds and sends only what it changed, and an absent presence is not a cleared one", async () => {
  const { main, bridge } = await launchSignedIn();
  await bridge.updateTrayState({ hasActiveCall: true, callPresence: CALL });
  const { menu } = Tray.last;
  main.webContents.take();

  const busier = { ...CALL, unreadCount: 3 };
  for (const update of [{ callPresence: { ...CALL } }, { callPresence: busier }, { hasActiveCall: true }]) {
    await bridge.updateTrayState(update);
  }
  expect(main.webContents.take("call-presence")).toEqual([{ callPresence: busier }]);
  expect(Tray.last.menu).toBe(menu);
});

test("the entries follow the call when nothing else changes, and go with a sign-out", async () => {
  const { bridge } = await launchSignedIn();
  await bridge.updateTrayState({ hasActiveCall: true, callPresence: CALL });
  await bridge.updateTrayState({ callPresence: { ...CALL, microphoneMuted: true } });
  expect(labels()).toContain("Включить микрофон");
  await bridge.setAuthToken("");
  expect(labels()).toEqual(["Открыть Велмо", "Проверить обновления", "Выйти"]);
});

test("actions name the call of the moment; only a hang-up in the compact window reveals the main one", async () => {
  const { main, bridge } = await launchSignedIn();
  await bridge.updateTrayState({ hasActiveCall: true, callPresence: CALL });
  await bridge.updateTrayState({ callPresence: { ...CALL, sessionType: "conference", sessionId: "7" } });
  click("Открыть мини-окно звонка");
  click("Завершить звонок");
  expect(main.visible).toBe(false);

  await bridgeOf(newestWindow()).dispatchCallAction({
    action: "hangup",
    sessionType: "call",
    sessionId: "42",
    callId: "x",
  });
  expect(main.visible).toBe(true);
  expect(main.webContents.take("tray-action")).toEqual([
    { action: "hangup", sessionType: "conference", sessionId: "7", callId: "" },
    { action: "hangup", sessionType: "call", sessionId: "42", callId: "42" },
  ]);
});
