import { randomUUID } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { StoredSession } from "../../shared/desktop/bridge.ts";
import { chatRow, clickAndLeave, test } from "../harness/desktop.ts";

const PICTURE = readFileSync(join(import.meta.dirname, "../../resources/public/velmo-favicon.png"));

test("text and pictures reach the clipboard, and copied files the page, but only just after a paste", async ({
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { controls } = app;
  const { page } = main;
  await page.evaluate(() => velmoDesktop?.copyText("Привет"));
  expect(new TextDecoder().decode(await controls.readClipboard("text/plain"))).toBe("Привет");
  await page.evaluate((bytes) => velmoDesktop?.copyImage({ bytes: new Uint8Array(bytes) }), [...PICTURE]);
  expect(PICTURE.equals((await controls.readClipboard("image/png")) ?? new Uint8Array())).toBe(true);

  const file = join(app.profileDir, "отчёт.txt");
  writeFileSync(file, "итоги");
  await controls.writeClipboard("text/uri-list", pathToFileURL(file).href);
  const afterForgedPaste = await page.evaluate(() => {
    dispatchEvent(new ClipboardEvent("paste"));
    return velmoDesktop?.readClipboardFiles();
  });
  expect(afterForgedPaste).toEqual([]);

  const search = page.getByRole("searchbox").first();
  await search.fill("**важно**");
  await search.press("ControlOrMeta+a");
  await search.press("ControlOrMeta+x");
  await chatRow(main, CHATS.launch.title).click();
  const composer = page.locator(".composerRichInput");
  await composer.click({ button: "right" });
  await expect.poll(() => controls.menuLabels("context")).toContain("Вставить как обычный текст");
  await controls.chooseInMenu("context", "Вставить как обычный текст");
  await expect.poll(() => composer.innerText()).toBe("**важно**");

  const paste = await page.evaluateHandle(() => {
    const { promise, resolve } = Promise.withResolvers();
    addEventListener(
      "paste",
      () => resolve(velmoDesktop?.hasClipboardFiles() && velmoDesktop.readClipboardFiles()),
      true,
    );
    return { promise };
  });
  await composer.press("ControlOrMeta+v");
  expect(await paste.evaluate(({ promise }) => promise)).toMatchObject({
    files: [{ name: "отчёт.txt", type: "text/plain", bytes: new TextEncoder().encode("итоги") }],
  });
});

test("a document is saved where the user says, and nowhere when they cancel", async ({ openDesktop }) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const save = () =>
    main.page.evaluate((id) => {
      const stored = velmoDesktop?.readSession() as { value: StoredSession };
      const token = stored.value.accessToken;
      return velmoDesktop?.saveOfficeOriginal({
        id,
        token,
        filename: "../план.docx",
        bytes: new Uint8Array([0, 255, 7]),
      });
    }, randomUUID());
  expect(await save()).toBe("cancelled");
  expect((await app.controls.records()).dialogs).toEqual([
    { kind: "save", text: expect.stringMatching(/Downloads.план\.docx$/) },
  ]);

  const chosen = join(app.profileDir, "мой план.docx");
  await app.controls.answerSaveDialog(chosen);
  expect(await save()).toBe("saved");
  expect([...readFileSync(chosen)]).toEqual([0, 255, 7]);
});

test("the camera is granted, and the screen after a choice in the host's picker", async ({ startDesktop }) => {
  const app = await startDesktop();
  const { page } = await app.window();
  const capture = (method: "getUserMedia" | "getDisplayMedia") =>
    page.evaluate(
      (name) =>
        navigator.mediaDevices[name]({ video: true }).then(
          ({ active }) => active,
          (error: Error) => error.name,
        ),
      method,
    );
  expect(await capture("getUserMedia")).toBe(true);

  for (const [button, outcome] of [
    ["Отмена", "NotAllowedError"],
    ["Экран 2", true],
  ] as const) {
    const asked = capture("getDisplayMedia");
    const picker = await app.window(/^data:/);
    expect(await picker.page.evaluate(() => "velmoDesktop" in window)).toBe(false);
    await clickAndLeave(picker.page.getByRole("button", { name: button }));
    expect(await asked).toBe(outcome);
    expect(await picker.state()).toBeUndefined();
  }
});
