/*
 * Drives the billing of a space through the browser: paying off a suspension, ordering an invoice
 * for tokens, and adding people beyond what the tariff allows. Card payments go through the
 * provider's frame inside the page, where the bank's answer is chosen by a button. The server is
 * steered directly to suspend a space or refuse a request, and its record of requests is used to
 * count checkouts. Each refusal is lifted before the step that has to succeed.
 */
import { readFile } from "node:fs/promises";
import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { chooseFromMenu, spacePage, spaceTab } from "../spaces/spacePages.ts";
import { payment, providerPage, showBilling } from "./billingPages.ts";

const { pavel, olga } = PEOPLE;

test("a suspended space is paid by card after the bank's refusal, and its member works again", async ({
  openPerson,
  server,
}) => {
  // The suspension comes before either person opens the app, so both find the space already
  // suspended.
  server.suspendSpace(BANK_SPACE_ID);
  // This page is left alone after the next two steps. Its mark has to vanish at the end without a
  // reload, which shows that news of the payment reaches other members.
  const { page: member } = await openPerson(olga);
  await member.locator(".railSpace-suspended").click();
  await spacePage(member).getByText("Попросите владельца оплатить текущий баланс").waitFor();

  const { page } = await openPerson(pavel);
  await page.locator(".railSpace-suspended").click();
  await spacePage(page).getByText("приостановлено до оплаты").waitFor();
  await payment(page, "Оплата текущего баланса").getByRole("button", { name: "Оплатить картой" }).dblclick();
  const provider = providerPage(page);
  await provider.getByRole("button", { name: "Отказ банка" }).click();
  await provider.getByText("Банк отклонил платеж").waitFor();
  await button(page, "Открыть форму оплаты").click();
  await provider.getByRole("button", { name: "Оплатить" }).click();
  await page.getByRole("dialog", { name: "Оплата картой" }).waitFor({ state: "detached" });
  await spacePage(page).getByText("Нет задолженности").waitFor();
  // The double click, the bank's refusal and the second attempt together make one checkout
  // request: the form is opened again for the payment that already exists.
  expect(server.requests("POST /v1/spaces/:id/billing/checkout")).toHaveLength(1);
  await member.locator(".railSpace-suspended").waitFor({ state: "detached" });
  await page.locator(".railSpace-suspended").waitFor({ state: "detached" });
  expect(await spacePage(page).getByText("Нет задолженности").isVisible()).toBe(true);
});

test("an invoice is saved for the details just typed, and tokens are bought by the million", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(pavel);
  await showBilling(page);
  await button(page, "Изменить").click();
  // The angle brackets matter: the saved invoice is HTML, and further down the name must appear in
  // it as &lt;Ромашка&gt;.
  await page.getByLabel("Название компании").fill("ООО <Ромашка>");
  await page.keyboard.press("Enter");
  await spacePage(page).getByText("ООО <Ромашка>").waitFor();

  // A refusal is not said again in the windows that are opened after it.
  const refused = server.faults.refuse("POST /v1/spaces/:id/billing/token-topups/wire-invoice", { message: "Занято." });
  await payment(page, "Покупка токенов").getByRole("button", { name: "Счет" }).click();
  await page.getByText("Занято.").waitFor();
  refused.remove();
  await button(page, "Сменить тариф").click();
  await button(page, "Перейти на тариф «Профессиональный»").click();
  await page.getByRole("dialog", { name: "Оплата смены тарифа" }).waitFor();
  expect(await page.getByText("Занято.").count()).toBe(0);
  // One press for the payment window, and the next for the choice of tariffs from which it was
  // opened.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");

  // Going to the chats and back makes the billing page load again, this time into the refusal set
  // up on the next line.
  await page.locator(".railItem", { hasText: "Чаты" }).click();
  const unread = server.faults.refuse("GET /v1/spaces/:id/billing", { message: "Технические работы." });
  await showBilling(page);
  await page.getByText("Технические работы.").waitFor();
  unread.remove();
  await button(page, "Повторить").click();
  await page.getByText("Технические работы.").waitFor({ state: "detached" });
  await page.getByLabel("Миллионы токенов").press("ArrowRight");
  // Listening starts before the click, since a download that begins earlier than the wait would be
  // missed.
  const saving = page.waitForEvent("download");
  await payment(page, "Покупка токенов").getByRole("button", { name: "Счет" }).click();
  const file = await saving;
  expect(file.suggestedFilename()).toMatch(/^\d{4}-\d+\.html$/);
  // Each whitespace character, a non-breaking space or a line break included, becomes one plain
  // space, so that the phrases below can be written with ordinary spaces.
  const html = (await readFile(await file.path(), "utf8")).replace(/\s/g, " ");
  expect(html).toContain("ООО &lt;Ромашка&gt;");
  expect(html).toContain("«Северный банк», 20 млн.");
  expect(html).toContain("Одна тысяча восемьсот рублей 00 копеек");
});

test("people without a place on the tariff stay picked until it has been changed", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  await chooseFromMenu(page, "Создать пространство или папку", "Новое пространство");
  await page.getByLabel("Название").fill("Филиал");
  await page.keyboard.press("Enter");
  await spacePage(page).getByText("1 участник · Владелец").waitFor();
  await button(page, "Добавить").click();
  const found = page.getByRole("region", { name: "Участники", exact: true });
  // Five people are picked for a space that has its owner alone. That gives the "5 участников"
  // waiting for payment further down, and 5 + 1 = 6 members once it is paid.
  for (const { name } of [PEOPLE.marina, PEOPLE.viktor, PEOPLE.aliya, PEOPLE.anna, PEOPLE.denis]) {
    await page.getByRole("searchbox", { name: "Поиск участников", exact: true }).fill(name);
    await found.getByText(name).click();
  }
  await button(page, "Добавить выбранных").click();

  await spacePage(page).getByText("Текущий тариф не позволяет добавить столько участников").waitFor();
  await button(page, "Сменить тариф").first().click();
  await button(page, "Перейти на тариф «Минимальный»").click();
  await page.getByRole("dialog", { name: "Оплата смены тарифа" }).getByText("Оплатить картой").click();
  await providerPage(page).getByRole("button", { name: "Оплатить" }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await spacePage(page).getByRole("heading", { name: "Минимальный" }).waitFor();
  expect(await spacePage(page).getByText("Текущий тариф не позволяет").count()).toBe(0);

  await spaceTab(page, "Участники").click();
  await button(page, "Добавить").click();
  // Nobody is picked a second time before this press: the five chosen before the change of tariff
  // must still be there.
  await button(page, "Добавить выбранных").click();
  await spacePage(page).getByText("5 участников · к оплате").waitFor();

  // With the payment they have joined, and nothing waits for it any more.
  await payment(page, "Оплата новых участников").getByRole("button", { name: "Оплатить картой" }).click();
  await providerPage(page).getByRole("button", { name: "Оплатить" }).click();
  await spacePage(page).getByText("6 участников · Владелец").waitFor();
  await spacePage(page).getByText("Добавление участников ожидает оплаты").waitFor({ state: "detached" });
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await spaceTab(page, "Участники").click();
  await button(page, "Добавить").click();
  // The request to mark somebody is what an empty selection shows, so the five are no longer
  // picked after they have joined.
  await page.getByText("Отметьте участников, которых хотите добавить в пространство.").waitFor();
});
