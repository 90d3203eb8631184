import { expect, vi } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { actIn, pressInCall } from "../conferences/meetingPage.ts";
import { clickAndLeave, test } from "../harness/desktop.ts";
import { button } from "../harness/screen.ts";
import { startXDisplay, xServer } from "./xDisplay.ts";

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 30_000 };
/** What the address of a host's small page shows of its text. */
const pageWith = (text: string) => new RegExp(encodeURIComponent(text));

test.skipIf(!xServer)(
  "a colleague uses the mouse and the keyboard of the computer that shares its screen",
  async ({ server, openPerson, openDesktop }) => {
    await using display = await startXDisplay();
    vi.stubEnv("DISPLAY", display.name);
    const editor = await display.openEditor();
    const { app, main } = await openDesktop(pavel);
    await actIn(server, marina, `POST /v1/conversations/${CHATS.launch.id}/conference/start`);
    await main.page.getByRole("button", { name: "Войти" }).first().click();
    await main.page.getByText("2 в звонке", { exact: true }).waitFor();
    await main.page.waitForTimeout(2000);
    await pressInCall(main.page, "Показ экрана");
    // DEBUG
    setTimeout(async () => { console.log((await app.controls.windows()).map((w) => [w.url.slice(0,60), w.visible])); await main.page.screenshot({ path: "/tmp/remote/main.png" }); }, 8000);
    // DEBUG
  setTimeout(async () => { console.log((await app.controls.windows()).map((w) => [w.url.slice(0,60), w.visible])); await main.page.screenshot({ path: "/tmp/remote/main.png" }); }, 8000);
  const picker = await app.window(pageWith("Что показать?"));
    await clickAndLeave(picker.page.getByRole("button", { name: "Экран 1" }));
    await main.page.locator(".shareFrame").waitFor();

    const { page } = await openPerson(marina, { viewport: { width: 1440, height: 900 } });
    await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();
    await button(page, "Запросить управление").click(PATIENT);
    const question = await app.window(pageWith("Разрешить"));
    await clickAndLeave(question.page.getByText("Разрешить", { exact: true }));
    const surface = page.getByRole("textbox", { name: "Управление удалённым экраном" });
    await surface.waitFor(PATIENT);
    await surface.click();
    await expect.poll(display.pointer, PATIENT).toEqual({ x: 960, y: 540 });
    await page.keyboard.type("Привет, мир");
    await expect.poll(() => editor.locator("textarea").inputValue(), PATIENT).toBe("Привет, мир");
    await page.screenshot({ path: "/tmp/remote/controlling.png" });
  },
);
