import { readFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright";
import { expect, onTestFinished, test } from "vitest";
import { buildHost } from "../../../scripts/buildHost.ts";
import { chromiumLaunchOptions } from "../../../scripts/chromium.ts";
import { HOST_PROGRAM_FILES } from "../../../shared/desktop/hostFiles.ts";
import { temporaryFolder } from "../../testing/testHost.ts";
import { createScreenSourcePickerHtml } from "./pickerPage.ts";

const CHANNEL = "picker</script>";
const MARKUP = "<b>Отчёт</b>";

test("the built picker groups the sources, shows titles as text, and answers on its channel", async () => {
  const { appDir } = await buildHost({ shell: "stand-in", outDir: temporaryFolder() });
  const browser = await chromium.launch(chromiumLaunchOptions());
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const sources = [
    { id: "window:5", kind: "window", name: MARKUP },
    { id: "screen:1", kind: "screen", name: "" },
  ];
  await page.addInitScript(`
    globalThis.answers = [];
    const ipcRenderer = { send: (...message) => answers.push(message), once: (_, on) => on({}, ${JSON.stringify(sources)}) };
    const require = () => ({ ipcRenderer });
    ${readFileSync(join(appDir, HOST_PROGRAM_FILES.pickerPreload), "utf8")}`);
  await page.goto(`data:text/html;charset=utf-8,${encodeURIComponent(createScreenSourcePickerHtml(CHANNEL))}`);

  expect(await page.locator("h2, .card").allTextContents()).toEqual(["Экраны", "Экран", "Окна", MARKUP]);
  await page.getByRole("button", { name: MARKUP }).press("Enter");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Отмена" }).click();
  expect(await page.evaluate("answers")).toEqual([{ id: "window:5" }, null, null].map((answer) => [CHANNEL, answer]));
}, 60_000);
