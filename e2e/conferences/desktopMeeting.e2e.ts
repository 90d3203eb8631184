import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { usesExternalMedia } from "../harness/callMedia.ts";
import { chatRow, clickAndLeave, MINI_WINDOW, test } from "../harness/desktop.ts";
import { holdMeeting } from "./meetingPage.ts";

const PATIENT = { timeout: 30_000 };

test.skipIf(usesExternalMedia)(
  "a notification leads to a meeting, which goes on in the compact window and is left from there",
  async ({ server, openDesktop }) => {
    const { app, main } = await openDesktop(PEOPLE.pavel);
    const { controls } = app;
    await chatRow(main, CHATS.launch.title).waitFor();
    await holdMeeting(server);
    const notice = { title: "Приглашение в конференцию", body: CHATS.development.title };
    await expect.poll(controls.notifications, PATIENT).toEqual([notice]);
    await controls.clickNotification(0);
    await main.page.getByRole("button", { name: "Присоединиться", exact: true }).click();
    await main.page.getByRole("button", { name: "Включить микрофон" }).waitFor();
    await expect.poll(controls.notifications, PATIENT).toEqual([]);

    // The list comes beside the meeting; a chat takes its place.
    await main.page.getByTitle("Все чаты").click();
    await chatRow(main, CHATS.launch.title).click();
    const mini = await app.window(MINI_WINDOW);
    await mini.page.getByRole("heading", { name: CHATS.development.title }).waitFor();
    // Its connection may be older than anything that could watch it.
    await mini.page.waitForFunction(
      () => (document.querySelector("video")?.getVideoPlaybackQuality().totalVideoFrames ?? 0) > 1,
    );

    await clickAndLeave(mini.page.getByRole("button", { name: "Выйти", exact: true }));
    const question = main.page.getByRole("dialog", { name: "Выход из конференции" });
    await question.getByRole("button", { name: "Выйти", exact: true }).click();
    await main.page.locator(".activeRoomSurface").waitFor({ state: "detached" });
    await expect.poll(controls.windows, PATIENT).toMatchObject([{ id: main.id, visible: true }]);
  },
);
