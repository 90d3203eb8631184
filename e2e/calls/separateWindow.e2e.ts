import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { bubbles, chatRow, field, openChat, write } from "../harness/chatPage.ts";
import { clickAndLeave } from "../harness/desktop.ts";
import { test } from "../harness/fixtures.ts";
import { allowPictureInPicture } from "../harness/pictureInPicture.ts";
import { button } from "../harness/screen.ts";
import { answerRingingCall } from "./panelPage.ts";

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 20_000 };

test.skipIf(usesExternalMedia)(
  "a call goes into a window of its own, which takes the corner's place and closes with the call",
  async ({ server, openPerson }) => {
    const { page, context } = await openPerson(pavel);
    await watchMedia(page);
    await allowPictureInPicture(page);
    await chatRow(page, marina.name).waitFor();
    await expect.poll(() => server.sockets.count(pavel.id), PATIENT).toBe(1);
    await server.calls.start(marina.id, pavel.id, "video");
    await button(page, "Принять").click();

    async function openWith(name: string) {
      const [opened] = await Promise.all([context.waitForEvent("page"), button(page, name).click()]);
      await opened.getByRole("heading", { name: marina.name }).waitFor();
      await opened.waitForFunction(() => (document.querySelector("video")?.currentTime ?? 0) > 0.5);
      return opened;
    }

    const first = await openWith("Открыть окно");
    await page.getByRole("dialog").waitFor({ state: "detached" });
    await first.waitForFunction(() => [...document.fonts].some(({ status }) => status === "loaded"));
    await button(first, "Выключить микрофон").click();
    await expect.poll(() => liveCaptures(page), PATIENT).toEqual(["camera"]);

    await openChat(page, CHATS.launch.title);
    await page.locator(".activeRoomSurfaceHidden").waitFor({ state: "attached" });
    await clickAndLeave(button(first, "Скрыть отдельное окно"));
    await page.locator(".activeRoomSurfaceMini").waitFor();

    await field(page).click();
    for (const text of ["Пишу, пока говорю", "и вижу это"]) await write(page, text);
    await expect.poll(() => bubbles(page, "Пишу").getByText("Пишу").evaluate(isInFront)).toBe(true);

    const second = await openWith("Открыть отдельное окно");
    await button(second, "Включить микрофон").waitFor();
    await server.calls.leave(marina.id);
    await expect.poll(() => second.isClosed(), PATIENT).toBe(true);
  },
);

test("an offer that was declined is remembered, and the window stays in the menu", async ({ server, openPerson }) => {
  const { id } = await server.calls.start(marina.id, pavel.id, "audio");
  const { page, context } = await openPerson(pavel);
  await allowPictureInPicture(page);
  await answerRingingCall(page);
  await button(page, "Не сейчас").click();
  expect(await page.evaluate(() => localStorage.getItem("velmo.call.separate-window-dismissals.v1"))).toContain(id);

  await button(page, "Ещё").click();
  const [opened] = await Promise.all([context.waitForEvent("page"), button(page, "Отдельное окно").click()]);
  await clickAndLeave(button(opened, "Выйти"));
  await expect.poll(() => server.calls.current(pavel.id), PATIENT).toBeUndefined();
});

function isInFront(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}
