import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { sampleUpload, uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import { MEDIA_CHAT } from "../../platform/messenger/resources/attachments/sampleMedia.ts";
import { workbookFile } from "../../platform/messenger/resources/officePreviews/testDocuments.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/desktop.ts";
import { button } from "../harness/screen.ts";
import { showMediaChat } from "../media/mediaPage.ts";

test("on the desktop pages come through the bridge, and files are saved: a suspicious one after its warning", async ({
  server,
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  const savedAt = (path: string) => expect.poll(() => existsSync(path) && new Uint8Array(readFileSync(path)));
  await showMediaChat(page);

  const browser = await page.context().newCDPSession(page);
  await browser.send("Page.setDownloadBehavior", { behavior: "allow", downloadPath: app.profileDir });
  await button(page, /Адреса доставки\.csv/).click();
  await savedAt(join(app.profileDir, "Адреса доставки.csv")).toEqual(await sampleUpload("branches.csv", "").bytes());

  await button(page, /Выдача и замена\.docx/).click();
  await page.locator(".pageColumn img").first().waitFor();
  await page.keyboard.press("Escape");

  const file = workbookFile("Расчёт.xlsm", [], { code: ["vbaProject", "vbaProject.bin", "Sub"] });
  await uploader(server, PEOPLE.marina.id, MEDIA_CHAT.id)([file]);
  await button(page, /Расчёт\.xlsm.*Подозрительный файл/).click();
  const chosen = join(app.profileDir, "мой расчёт.xlsm");
  await app.controls.answerSaveDialog(chosen);
  await button(page, "Скачать подозрительный исходный файл").click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Скачать" }).click();
  await savedAt(chosen).toEqual(await file.bytes());
});
