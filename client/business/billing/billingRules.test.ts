import { expect, test } from "vitest";
import type { BillingPeriod, SpaceBilling, TariffPlan } from "../../records/billing.ts";
import {
  emptyPayerDetails,
  formatSignedRubles,
  parsePayerDetails,
  roundTokenTopupMillions,
  serializePayerDetails,
  tokenUsageUsedText,
} from "./billingRules.ts";
import { isPaymentNews, splitCheckoutUrl } from "./checkout/checkoutUrlRules.ts";
import {
  findPreviousTariffTier,
  tariffMonthlyTotalText,
  tariffChoices,
  tariffComparisonText,
  tariffTokenGainLabel,
} from "./tariffs/tariffRules.ts";

const BLANKS = /\s/g;

test("amounts, shares and typed numbers read as a person expects", () => {
  expect([-116_000, 0, 123_456_789].map((sum) => formatSignedRubles(sum).replace(BLANKS, " "))).toEqual([
    "-1 160 ₽",
    "0 ₽",
    "1 234 568 ₽",
  ]);
  expect(["25", "0", "-5", "много", "30"].map(roundTokenTopupMillions)).toEqual([30, 10, 10, 10, 30]);
  const used = ([limit, count]: (number | undefined)[]) => tokenUsageUsedText(limit, count);
  const cases = [
    [100_000, 50],
    [100_000, 5250],
    [100_000, 12_345],
    [10, 99],
    [undefined, 1],
    [0, 0],
  ];
  expect(cases.map(used)).toEqual(["< 0,1%", "5,3%", "12%", "100%", "100%", "0%"]);
});

test("payer details survive whatever was stored before there were fields for them", () => {
  const bank = { name: "АО «Северный банк»", inn: "7800000000", kpp: "", address: "Мойка, 20" };
  expect(parsePayerDetails(serializePayerDetails({ ...bank, inn: " 7800000000 " }))).toEqual(bank);
  expect(serializePayerDetails({ ...emptyPayerDetails, name: "  " })).toBe("");
  for (const name of ["ООО «Ромашка»", "7800000000", "null", '"Кавычки"', "{скобки}"]) {
    expect(parsePayerDetails(` ${name} `)).toEqual({ ...emptyPayerDetails, name });
  }
});

const plan = (id: string, price: number, option: number | null, tokens: number, code = id): TariffPlan => ({
  id,
  code,
  name: id,
  min_users: 1,
  max_users: 0,
  price_per_user_month_kopecks: price,
  contact_center_price_month_kopecks: option,
  per_user_token_limit: tokens,
});

test("a tariff is dearer or cheaper with the contact centre that the space has", () => {
  const plans = [
    plan("now", 100, 50, 10),
    plan("same", 150, null, 10),
    plan("low", 120, null, 10),
    plan("high", 120, 50, 10),
  ];
  const ids = (hasOption: boolean) => {
    const period = {
      ...plans[0],
      tariff_plan_id: "now",
      contact_center_enabled: hasOption,
    } as unknown as BillingPeriod;
    const { upgrades, downgrades } = tariffChoices({ period, usage: {} } satisfies SpaceBilling, plans);
    return [upgrades, downgrades].map((list) => list.map(({ id }) => id));
  };
  expect(ids(true)).toEqual([["high"], ["low"]]);
  expect(ids(false)).toEqual([["same", "low", "high"], []]);
});

test("a tariff that costs nothing may come without a price", () => {
  const { price_per_user_month_kopecks: _price, ...rest } = plan("free", 0, null, 10);
  const free = rest as TariffPlan;
  expect(tariffMonthlyTotalText(free, 5)).toMatch(/^0\s₽ в месяц$/);
  expect(findPreviousTariffTier(plan("paid", 100, null, 10), [free])).toBe(free);
});

test("a tariff's tokens are compared with the tier below it, else with the current limit", () => {
  const [basic, pro, max] = [
    plan("basic", 1, 0, 100),
    plan("pro", 2, 0, 150),
    plan("max", 3, 0, 750, "max-automation"),
  ];
  const texts = (one: TariffPlan, listed: TariffPlan[]) =>
    `${tariffTokenGainLabel(one, 30, listed)} ${tariffComparisonText(one, "basic", listed)}`;
  expect(texts(pro, [basic, pro])).toMatch(/^В 1,5 раза больше .* с текущим тарифом$/);
  expect(texts(pro, [pro])).toMatch(/^В 5 раз больше .* с текущим тарифом$/);
  expect(texts(max, [basic, pro, max])).toMatch(/^В 5 раз больше .* с тарифом pro$/);
});

test("a payment is posted to the web only, and only its own frame tells how it went", () => {
  expect(splitCheckoutUrl("https://pay.example/form?a=1&b=2+3&a=%D0%B9")).toEqual({
    action: "https://pay.example/form",
    fields: [
      ["a", "1"],
      ["b", "2 3"],
      ["a", "й"],
    ],
  });
  for (const address of ["javascript:alert(1)//?a=1", "data:text/html,x", "file:///etc", "/pay", ""]) {
    expect(splitCheckoutUrl(address).action).toBeNull();
  }
  const [frame, other] = [{}, {}] as Window[];
  const news = { data: { type: "velmo:robokassa:success" }, source: frame ?? null, origin: "https://pay.example" };
  const isNews = (change: object) => isPaymentNews({ ...news, ...change }, frame, ["https://pay.example", undefined]);
  expect(isNews({})).toBe(true);
  const forgeries = [
    { source: other },
    { source: null },
    { origin: "https://evil.example" },
    { data: "success" },
    { data: null },
  ];
  expect(forgeries.map(isNews)).not.toContain(true);
});
