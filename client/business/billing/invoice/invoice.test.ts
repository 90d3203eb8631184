import { expect, test } from "vitest";
import type { BillingInvoice } from "../../../records/billing.ts";
import { amountInWordsRu } from "./amountInWordsRules.ts";
import { invoiceDocument, invoiceItemText } from "./invoiceDocument.ts";
import { invoiceSellerDetails } from "./sellerDetails.ts";

const invoice: BillingInvoice = {
  id: "1",
  kind: "subscription",
  status: "issued",
  number: "2026-1",
  created_at: "2026-05-18T12:00:00Z",
  total_kopecks: 1_500_050,
};

test.for([
  [0, "Ноль рублей"],
  [1, "Один рубль"],
  [212, "Двести двенадцать рублей"],
  [21_001, "Двадцать одна тысяча один рубль"],
  [1_234_567, "Один миллион двести тридцать четыре тысячи пятьсот шестьдесят семь рублей"],
  [2_000_000_000, "Два миллиарда рублей"],
] as const)("%i in words", ([rubles, words]) => {
  expect(amountInWordsRu(rubles)).toBe(`${words} 00 копеек`);
});

test("the document shows each reduction once, the same sum in figures and words, and names as text", () => {
  const reduced = { ...invoice, subtotal_kopecks: 1_510_050, discount_kopecks: 3000, one_time_discount_kopecks: 1000 };
  const payer_details = `<img src=x onerror="alert('1')"> & Ко`;
  const html = invoiceDocument({ ...reduced, payer_details }, "<b>Банк</b>", invoiceSellerDetails).replace(/\s/g, " ");
  expect(html).toContain("<dt>Скидка:</dt><dd>-20 ₽</dd><dt>Разовая скидка:</dt><dd>-10 ₽</dd>");
  expect(html).not.toContain("Зачет аванса");
  expect(html).toContain("на сумму 15 001 ₽");
  expect(html).toContain("Пятнадцать тысяч один рубль 00 копеек");
  expect(html).toContain("18 мая 2026");
  expect(html).toContain("&lt;img src=x onerror=&quot;alert(&#39;1&#39;)&quot;&gt; &amp; Ко");
  expect(html).toContain("«&lt;b&gt;Банк&lt;/b&gt;»");
  expect(html).not.toMatch(/<(img|b|script)\b/);
});

test("the item says what is paid for, also without a tariff's name", () => {
  const upgrade = { ...invoice, kind: "tariff_upgrade", billable_user_count: 5 } as const;
  expect(invoiceItemText(upgrade, "Банк")).toBe("Переход пространства «Банк» на тариф, 5 пользователей");
  expect(invoiceItemText({ ...invoice, tariff_name: "Минимальный", billable_user_count: 21 }, " ")).toBe(
    "Подписка на пространство «Пространство Velmo», тариф «Минимальный», 21 пользователь",
  );
});
