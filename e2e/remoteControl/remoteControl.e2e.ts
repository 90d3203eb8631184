import { isDeepStrictEqual } from "node:util";
import { expect, vi } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { startXDisplay, xServer } from "../../platform/velmoInput/testing/xDisplay.ts";
import { pressInCall } from "../conferences/meetingPage.ts";
import { chatRow, clickAndLeave, pageWith, test } from "../harness/desktop.ts";
import { button } from "../harness/screen.ts";
import { openEditor } from "./editor.ts";

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 30_000 };
/** The host's small pages are known by their text, which is in their address. */

test.skipIf(!xServer)(
  "a colleague uses the mouse and the keyboard of the computer that shares its screen",
  { timeout: 300_000 },
  async ({ openPerson, openDesktop }) => {
    await using display = await startXDisplay();
    vi.stubEnv("DISPLAY", display.name);
    await using editor = await openEditor(display);

    const { app, main } = await openDesktop(pavel);
    await chatRow(main, CHATS.launch.title).click();
    await button(main.page, "Начать конференцию").click();
    await main.page.getByText("1 в звонке", { exact: true }).waitFor();
    await main.page.locator(".callTitle .spinner").waitFor({ state: "detached" });
    await pressInCall(main.page, "Показ экрана");
    const picker = await app.window(pageWith("Что показать?"));
    await clickAndLeave(picker.page.getByRole("button", { name: "Экран 1" }));

    const { page } = await openPerson(marina, { viewport: { width: 1440, height: 900 } });
    await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();
    const surface = page.getByRole("textbox", { name: "Управление удалённым экраном" });
    const question = pageWith("Марина Ларина просит разрешения управлять компьютером");
    const request = async () => {
      await button(page, "Запросить управление").click(PATIENT);
      return app.window(question);
    };
    const takeControl = async () => {
      await clickAndLeave((await request()).page.getByRole("link", { name: "Разрешить" }));
      await surface.click(PATIENT);
    };
    /** On a busy computer an input may come too late, which ends control. Then she takes it again and goes on. */
    const achieve = async (act: () => Promise<unknown>, isAchieved: () => Promise<boolean>) => {
      const outcome = async () => ((await isAchieved()) ? "achieved" : !(await surface.isVisible()) && "ended");
      while (true) {
        await act();
        if ((await vi.waitUntil(outcome, PATIENT)) === "achieved") return;
        await takeControl();
      }
    };
    const type = async (text: string) => {
      for (const letter of text) if (await surface.isVisible()) await page.keyboard.type(letter, { delay: 100 });
    };

    await clickAndLeave((await request()).page.getByRole("link", { name: "Отмена" }));
    await page.getByText("Запрос отклонён").waitFor();

    await takeControl();
    await achieve(
      async () => {},
      async () => isDeepStrictEqual(await display.pointer(), { x: 959, y: 539 }),
    );
    const greeting = "Привет, мир";
    await achieve(
      async () => type(greeting.slice((await editor.text()).length)),
      async () => (await editor.text()) === greeting,
    );
    await achieve(
      async () => {
        await page.keyboard.press("Control+a");
        await type("Ё");
      },
      async () => (await editor.text()) === "Ё",
    );

    await achieve(
      async () => {
        await page.keyboard.up("Shift");
        await page.keyboard.down("Shift");
      },
      async () => (await display.held()) === 1,
    );
    const bar = await app.window(pageWith("управляет компьютером"));
    await clickAndLeave(bar.page.getByRole("button", { name: "Остановить" }));
    await surface.waitFor({ state: "detached" });
    await expect.poll(display.held, PATIENT).toBe(0);
    await page.keyboard.up("Shift");

    await takeControl();
    await achieve(
      async () => {
        await page.mouse.up();
        await page.mouse.down();
      },
      async () => (await display.held()) === 1,
    );
    await app.controls.firePowerEvent("lock-screen");
    await page.getByText("Управление недоступно или завершено").waitFor();
    await expect.poll(display.held, PATIENT).toBe(0);

    await takeControl();
    const hasEnded = surface.waitFor({ state: "detached", ...PATIENT });
    await Promise.race([button(page, "Остановить управление").click(PATIENT), hasEnded]);
    await expect.poll(async () => (await app.controls.windows()).length, PATIENT).toBe(1);

    // A question that nobody can agree to any more goes away by itself.
    await request();
    await pressInCall(main.page, "Остановить показ");
    await expect.poll(async () => (await app.controls.windows()).length, PATIENT).toBe(1);
  },
);
