/*
 * Checks what pavel sees on the page of a contact or a group: statuses, private names, shared
 * media and the long gallery. Each test opens its own page, gets to the details through
 * showPageOf, and takes visible text or positions as proof that a step has landed. Some tests also
 * change data on the server directly, and the page must show the result. The gallery test runs on
 * generated pictures.
 */
import { describe, expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { test } from "../harness/fixtures.ts";
import { button, row } from "../harness/screen.ts";
import { showPageOf, showTab, tab } from "./contactPages.ts";

const { pavel, marina } = PEOPLE;

test("an absence ends by the clock of whoever reads of it", async ({ server, openPerson }) => {
  // 21:30 UTC on 30 June is 00:30 on 1 July in Moscow, but 07:30 on 1 July in Vladivostok. The day
  // is the same in both zones, so it is the hour that proves the reader's zone is used and not the
  // one stored with the status.
  const status = { kind: "away", expires_at: "2098-06-30T21:30:00Z", time_zone: "Asia/Vladivostok" };
  await server.request(marina.id, "PUT /v1/profile/me/status", status);
  const { page } = await openPerson(pavel, { timezoneId: "Europe/Moscow" });
  await showPageOf(page, marina.name);
  await page.getByText("До 1 июля, 00:30").waitFor();
});

test("a private name outlives a refusal, names the person everywhere, and is reset", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  const dialog = page.getByRole("dialog", { name: "О контакте" });
  await showPageOf(page, marina.name);
  await button(page, "О контакте").click();
  for (const text of ["@m.larina", "Не задано"]) await dialog.getByText(text).waitFor();
  await button(page, "Редактировать").click();
  await dialog.getByLabel("Имя", { exact: true }).fill("Маришка");
  // These 65 letters are too many, so Enter brings an alert and the form stays open. Only the
  // surname is cleared afterwards, so the save succeeds with "Маришка" only if the refusal kept
  // the first name.
  await dialog.getByLabel("Фамилия").fill("я".repeat(65));
  await page.keyboard.press("Enter");
  await dialog.getByRole("alert").getByText("Сократите имя").waitFor();
  await dialog.getByLabel("Фамилия").clear();
  await button(page, "Сохранить контакт").click();
  await page.locator(".threadHeader").getByText("Маришка").waitFor();

  await showPageOf(page, CHATS.launch.title);
  await page.locator(".memberRow", { hasText: "Маришка" }).waitFor();

  // showPageOf looks the chat up by its title, so this also needs the chat list to have taken the
  // private name.
  await showPageOf(page, "Маришка");
  await button(page, "О контакте").click();
  await dialog.getByText(marina.name).waitFor();
  await button(page, "Сбросить").click();
  await dialog.getByText("Не задано").waitFor();
  await row(page, marina.name).waitFor();
});

test("shared pictures, files, links and groups lead to where they came from", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  const viewer = page.getByRole("dialog");
  // A row is in view when its bottom edge lies below 60 pixels and its top above the window's
  // lower edge. At y = 20, a row 30 high ends at 50 and fails, while one 50 high ends at 70 and
  // passes. The box is null while the row is absent, hence the polling.
  const inView = (text: string) =>
    expect
      .poll(async () => {
        const box = await page.locator(".messageRow", { hasText: text }).boundingBox();
        return box !== null && box.y + box.height > 60 && box.y < (page.viewportSize()?.height ?? 0);
      })
      .toBe(true);
  const reopen = () => button(page, `Открыть данные: ${marina.name}`).click();

  await showPageOf(page, marina.name);
  await button(page, "Стенд 4.webp").click();
  await viewer.locator(".viewerFilmstrip").waitFor();
  await page.keyboard.press("ArrowRight");
  await viewer.getByText("Огни.webp").waitFor();
  await button(page, "Перейти к сообщению").click();
  await inView("Вид из нового офиса");

  await reopen();
  await showTab(page, "Файлы");
  await button(page, "Инструкция кассира.pdf").click();
  await viewer.locator("canvas").first().waitFor();
  await page.keyboard.press("Escape");
  await showTab(page, "Ссылки");
  await button(page, "wiki.example.com").click();
  await inView("Замечания оставила здесь");

  await reopen();
  await showTab(page, "Группы");
  // The group is made while the tab is already open, so it has to appear there without a reload.
  server.createGroup({ title: "Новая общая", memberIds: [marina.id, pavel.id] });
  await page.getByRole("tabpanel").getByText("Новая общая").waitFor();
  await page.getByRole("tabpanel").getByText(CHATS.launch.title).click();
  await button(page, "К профилю контакта").click();
  await page.getByRole("heading", { name: marina.name }).waitFor();
});

describe("with years of pictures", () => {
  test.override({ serverOptions: { generated: { chats: 3, histories: [60], pictures: [1500] } } });

  test("a long gallery loads as one scrolls, draws what is near, and follows its timeline", async ({ openPerson }) => {
    const { page } = await openPerson(pavel);
    const slider = page.getByRole("slider", { name: "Перейти к дате" });
    await showPageOf(page, generatedChat(0).title);
    await tab(page, /Медиа\s*1500/).click();
    await slider.waitFor();
    // Each try scrolls to the bottom again, because newly loaded pictures make the pane longer and
    // move its end away.
    await expect
      .poll(async () => {
        await page.locator(".detailsPaneBody").evaluate((pane) => pane.scrollTo({ top: pane.scrollHeight }));
        return slider.inputValue();
      })
      .toBe("149");
    // Though the end of 1500 pictures has been reached, fewer than 60 tiles may exist, so those
    // far from view must not stay in the page.
    expect(await page.locator(".sharedMediaTile").count()).toBeLessThan(60);

    await slider.fill("70");
    await button(page, "Снимок 1500-79-0.webp").waitFor();
    const day = page.getByRole("heading", { name: (await slider.getAttribute("aria-valuetext")) ?? "", exact: true });
    // The heading of the day that the slider names must stand near the top: a y of 50 passes, 144
    // does not.
    expect((await day.boundingBox())?.y).toSatisfy((top: number) => top >= 50 && top < 144);

    await button(page, /^Полная информация/).click();
    await expect.poll(() => slider.inputValue()).toBe("0");
  });
});
