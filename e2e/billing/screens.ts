/*
 * Lists the billing states to be shown, all for one person and all starting from the billing tab.
 * From there each function opens one thing and leaves it open: the payer's form, the tariffs, or a
 * payment window.
 */
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { payment, providerPage, showBilling } from "./billingPages.ts";

const { pavel } = PEOPLE;

export const screens: readonly MainScreen[] = [
  { name: "billing", person: pavel, reach: showBilling },
  {
    name: "billing-payer",
    person: pavel,
    async reach(page) {
      await showBilling(page);
      await button(page, "Изменить").click();
    },
  },
  {
    name: "tariffs",
    person: pavel,
    async reach(page) {
      await showBilling(page);
      await button(page, "Сменить тариф").click();
      await page.getByText("Понизить тариф").click();
    },
  },
  {
    name: "tariff-payment",
    person: pavel,
    async reach(page) {
      await showBilling(page);
      await button(page, "Сменить тариф").click();
      await button(page, "Перейти на тариф «Профессиональный»").click();
    },
  },
  {
    name: "card-payment",
    person: pavel,
    async reach(page) {
      await showBilling(page);
      await payment(page, "Оплата текущего баланса").getByRole("button", { name: "Оплатить картой" }).click();
      // The form loads in a frame after the dialog is already open. Waiting for a button inside it
      // keeps the state from being taken with an empty frame.
      await providerPage(page).getByRole("button", { name: "Оплатить" }).waitFor();
    },
  },
];
