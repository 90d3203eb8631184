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
    const takeControl = async () => {
      await button(page, "Запросить управление").click(PATIENT);
      const question = await app.window(pageWith("Разрешить Марина Ларина управлять компьютером?"));
      await clickAndLeave(question.page.getByRole("link", { name: "Разрешить" }));
      await surface.click(PATIENT);
    };

    await takeControl();
    await expect.poll(display.pointer, PATIENT).toEqual({ x: 959, y: 539 });
    await page.keyboard.type("Привет, мир", { delay: 100 });
    await expect.poll(editor.text, PATIENT).toBe("Привет, мир");
    await page.keyboard.press("Control+a");
    await page.keyboard.type("Ё");
    await expect.poll(editor.text, PATIENT).toBe("Ё");

    await page.keyboard.down("Shift");
    await expect.poll(display.held, PATIENT).toBe(1);
    const bar = await app.window(pageWith("управляет компьютером"));
    await clickAndLeave(bar.page.getByRole("button", { name: "Остановить" }));
    await surface.waitFor({ state: "detached" });
    await expect.poll(display.held, PATIENT).toBe(0);
    await page.keyboard.up("Shift");

    await takeControl();
    await page.mouse.down();
    await expect.poll(display.held, PATIENT).toBe(1);
    await app.controls.firePowerEvent("lock-screen");
    await page.getByText("Управление недоступно или завершено").waitFor();
    await expect.poll(display.held, PATIENT).toBe(0);

    await takeControl();
    await button(page, "Остановить управление").click();
    await expect.poll(async () => (await app.controls.windows()).length, PATIENT).toBe(1);
  },
);
