import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { chatRow, openChat } from "../harness/chatPage.ts";
import { clickAndLeave } from "../harness/desktop.ts";
import { test } from "../harness/fixtures.ts";
import { allowPictureInPicture } from "../harness/pictureInPicture.ts";
import { button } from "../harness/screen.ts";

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

    await button(page, "Открыть окно").waitFor(); await page.waitForTimeout(500); await page.screenshot({path:"/tmp/windows/prompt.png"}); // SHOT
    const first = await openWith("Открыть окно");
    await first.setViewportSize({width:420,height:360}); await first.screenshot({path:"/tmp/windows/pip.png"}); // SHOT
    await page.getByRole("dialog").waitFor({ state: "detached" });
    expect(await first.evaluate(async () => (await document.fonts.load('14px "IBM Plex Sans"')).length)).toBe(1);
    await button(first, "Выключить микрофон").click();
    await expect.poll(() => liveCaptures(page), PATIENT).toEqual(["camera"]);

    await openChat(page, CHATS.launch.title);
    await page.locator(".activeRoomSurfaceHidden").waitFor({ state: "attached" });
    await clickAndLeave(button(first, "Скрыть отдельное окно"));
    await page.locator(".activeRoomSurfaceMini").waitFor();
    await page.screenshot({path:"/tmp/windows/corner.png"}); // SHOT

    const second = await openWith("Открыть отдельное окно");
    await button(second, "Включить микрофон").waitFor();
    await server.calls.leave(marina.id);
    await expect.poll(() => second.isClosed(), PATIENT).toBe(true);
  },
);
