import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { capturedTracks, expectMedia, liveCaptures, watchMedia } from "../harness/callMedia.ts";
import { chatRow, field, fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { pressInCall } from "./meetingPage.ts";

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 20_000 };

const surface = (page: Page) => page.locator(".activeRoomSurface");
const invitation = (page: Page) => page.getByRole("alert").filter({ hasText: "Вас приглашают в конференцию" });
const expectSilence = (page: Page) =>
  expect.poll(async () => (await capturedTracks(page)).filter(({ state }) => state !== "ended"), PATIENT).toEqual([]);

test("two people meet in their group, a reload brings one back as she was, one leaves and the organiser ends it", async ({
  server,
  openPerson,
}) => {
  server.settings.answersCalls = false;
  const [{ page: his }, { page: hers }] = [await openPerson(pavel), await openPerson(marina)];
  await Promise.all([watchMedia(his), watchMedia(hers)]);
  await chatRow(hers, pavel.name).waitFor();
  await openChat(his, CHATS.launch.title);
  await his.getByRole("button", { name: "Начать конференцию" }).click();

  await invitation(hers).getByText(CHATS.launch.title).waitFor();
  await expect.poll(() => hers.title(), PATIENT).toBe("Входящий звонок — Велмо");
  await invitation(hers).getByRole("button", { name: "Войти" }).click();
  await surface(hers).waitFor();
  await invitation(hers).waitFor({ state: "detached" });
  // Everybody enters unheard and unseen.
  expect([await liveCaptures(his), await liveCaptures(hers)]).toEqual([[], []]);

  await pressInCall(hers, "Включить микрофон");
  await expectMedia(his, { sound: true });
  await pressInCall(hers, "Выключить микрофон");
  await expectMedia(his, { sound: false });
  await pressInCall(his, "Включить видео");
  await pressInCall(hers, "Включить микрофон");
  await Promise.all([expectMedia(his, { sound: true, pictures: 0 }), expectMedia(hers, { pictures: 1 })]);
  await expect.poll(() => liveCaptures(hers), PATIENT).toEqual(["microphone"]);

  await hers.reload();
  await surface(hers).waitFor();
  await Promise.all([expectMedia(his, { sound: true }), expectMedia(hers, { pictures: 1 })]);
  await expect.poll(() => liveCaptures(hers), PATIENT).toEqual(["microphone"]);

  // The group is hers too, so she is asked what she means, and gets out without a connection as well.
  await hers.context().setOffline(true);
  await pressInCall(hers, "Выйти");
  await hers.getByRole("dialog").getByRole("button", { name: "Выйти", exact: true }).click();
  await surface(hers).waitFor({ state: "detached" });
  await expectSilence(hers);
  await hers.context().setOffline(false);
  await openChat(hers, CHATS.launch.title);
  await hers.getByRole("button", { name: "Присоединиться к конференции" }).click();
  await surface(hers).waitFor();

  await pressInCall(hers, /^Участники/);
  await hers.getByRole("tab", { name: "Чат", exact: true }).click();
  await field(hers).click();
  await hers.keyboard.insertText("Решили: ");
  await pressInCall(his, "Выйти");
  await his.getByRole("button", { name: "Завершить для всех" }).click();
  for (const page of [his, hers]) {
    await surface(page).waitFor({ state: "detached" });
    await expectSilence(page);
  }
  // The end has not interrupted her.
  await hers.keyboard.type("в марте");
  await fieldText(hers).toBe("Решили: в марте");
}, 120_000);
