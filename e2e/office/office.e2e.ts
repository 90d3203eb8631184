import { readFileSync } from "node:fs";
import type { Page } from "playwright";
import { expect } from "vitest";
import { uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import {
  documentFile,
  paragraph,
  workbookFile,
} from "../../platform/messenger/resources/officePreviews/testDocuments.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";

const field = (page: Page) => page.getByLabel("Поиск в документе");
const counter = (page: Page, text: string) => page.getByRole("search").getByText(text, { exact: true }).waitFor();
const cell = (page: Page, text: string) => page.getByRole("cell", { name: text, exact: true });

/** Opens it at once, while the server is still at work. */
async function receiveAndOpen(server: MessengerServer, page: Page, file: File) {
  await openChat(page, "Марина Ларина");
  await uploader(server, PEOPLE.marina.id, CHATS.pavelMarina.id)([file]);
  await page.locator(".messageAttachmentCard", { hasText: file.name }).click();
}

function isOnTop(page: Page, text: string) {
  return cell(page, text).evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
}

test("a colleague's workbook is searched, with its frozen panes in place", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { permissions: ["clipboard-read", "clipboard-write"] });
  const rows = Array.from({ length: 150 }, (_, row) =>
    Array.from({ length: 45 }, (_cell, column) => (column === 44 ? `Долг ${row}` : `${row}-${column}`)),
  );
  const before = '<sheetViews><sheetView><pane xSplit="1" ySplit="1" state="frozen"/></sheetView></sheetViews>';
  const sheets = [
    { name: "Итог", rows: [["Весь долг"]] },
    { name: "Счета", rows, before },
  ];
  const refusal = server.faults.refuse("GET /v1/attachments/:attachment/preview/sheets/:sheet/tiles", { status: 404 });
  await receiveAndOpen(server, page, workbookFile("Счета.xlsx", sheets));
  await page.getByText("Не удалось загрузить часть листа.").waitFor();
  refusal.remove();
  await button(page, "Повторить").click();
  await cell(page, "Весь долг").waitFor();

  const handle = page.getByRole("separator", { name: "Изменить ширину столбца A", exact: true });
  const widthOfA = async () => (await cell(page, "Весь долг").boundingBox())?.width;
  await handle.hover();
  await page.mouse.down();
  await page.mouse.move(5, 400);
  await page.mouse.up();
  await handle.press("ArrowRight");
  await expect.poll(widthOfA).toBe(44);
  await handle.press("Enter");
  await expect.poll(widthOfA).toBe(73);
  await handle.press("ArrowRight");
  await expect.poll(widthOfA).toBe(81);
  await handle.dblclick();
  await expect.poll(widthOfA).toBe(73);

  await field(page).fill("долг");
  await counter(page, "1 / 151");
  await field(page).press("Shift+Enter");
  await counter(page, "151 / 151");
  for (const text of ["Долг 149", "Долг 0", "149-0", "0-0"]) await expect.poll(() => isOnTop(page, text)).toBe(true);
  expect(await cell(page, "60-0").count()).toBe(0);
  await page.evaluate(() => {
    const [from, to] = ["148-42", "149-43"].map((text) =>
      [...document.querySelectorAll(".sheetCell")].find((shown) => shown.textContent === text),
    );
    if (from && to) getSelection()?.setBaseAndExtent(from, 0, to, 1);
  });
  await page.keyboard.press("Control+C");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain("\t148-43\tДолг 148\n149-0\t149-1\t");
  await cell(page, "149-42").click({ clickCount: 3, position: { x: 9, y: 9 } });
  await page.keyboard.press("Control+C");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("149-42");
  await field(page).press("Enter");
  await counter(page, "1 / 151");
  await cell(page, "Весь долг").waitFor();

  await field(page).press("Escape");
  expect(await field(page).inputValue()).toBe("");
  await field(page).press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
});

test("a document loads only the pages that are read or found, and its original is saved", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const body = [1, 2, 3, 4, 5, 6].map((number) => paragraph(`Это раздел ${number}.`, "<w:pageBreakBefore/>"));
  const file = documentFile("Регламент.docx", body.join(""));
  const picture = (number: number) => page.getByRole("group", { name: `Страница ${number}` }).locator("img");
  await receiveAndOpen(server, page, file);
  await picture(1).waitFor();
  expect(await picture(6).count()).toBe(0);

  await field(page).fill("Раздел 6");
  await picture(6).waitFor();
  await picture(1).waitFor({ state: "detached" });
  expect(await page.locator("[data-active] mark").textContent()).toBe("раздел 6");

  await button(page, "Скачать исходный файл").click();
  await page.keyboard.press("Escape");
  await button(page, "Скачать исходный файл").click();
  const confirm = page.getByRole("alertdialog").getByRole("button", { name: "Скачать" });
  const [saved] = await Promise.all([page.waitForEvent("download"), confirm.click()]);
  expect(new Uint8Array(readFileSync(await saved.path()))).toEqual(await file.bytes());
});
