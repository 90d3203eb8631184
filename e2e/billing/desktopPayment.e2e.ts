/*
 * Pays the current balance by card in the desktop app, with the same helpers as the browser tests.
 * The button inside the frame can be pressed only once the provider's page has loaded there.
 */
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/desktop.ts";
import { payment, providerPage, showBilling } from "./billingPages.ts";

test("the desktop lets the provider's page into its frame", async ({ openDesktop }) => {
  const { main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  await showBilling(page);
  await payment(page, "Оплата текущего баланса").getByRole("button", { name: "Оплатить картой" }).click();
  await providerPage(page).getByRole("button", { name: "Оплатить" }).click();
  await page.getByText("Нет задолженности").waitFor();
  await page.getByRole("dialog").waitFor({ state: "detached" });
});
