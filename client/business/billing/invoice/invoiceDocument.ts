import { countOf } from "../../../look/plural.ts";
import type { BillingInvoice } from "../../../records/billing.ts";
import { formatRubles, formatShortDateRu, parsePayerDetails, type PayerDetails, USERS } from "../billingRules.ts";
import { amountInWordsRu } from "./amountInWordsRules.ts";
import { INVOICE_STYLE } from "./invoiceStyle.ts";
import type { InvoiceSellerDetails } from "./sellerDetails.ts";

const longDate = new Intl.DateTimeFormat("ru-RU", { day: "2-digit", month: "long", year: "numeric" });

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" };

/** A page of its own that fills one sheet. Whatever the payer or the space is called stands in it as text. */
export function invoiceDocument(invoice: BillingInvoice, spaceTitle: string, seller: InvoiceSellerDetails): string {
  const { number, total_kopecks: total } = invoice;
  const subtotal = formatRubles(invoice.subtotal_kopecks || total);
  return markup`<!doctype html>
<html lang="ru">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Счет ${number}</title>
<style>${new Markup(INVOICE_STYLE)}</style>
</head>
<body>
<main>
${bankBlock(seller)}
<h1>Счет на оплату № ${number} от ${invoiceDate(invoice.created_at)}</h1>
<dl class="parties">
<dt>Поставщик:</dt><dd>${sellerLine(seller)}</dd>
<dt>Получатель:</dt><dd>${payerLine(parsePayerDetails(invoice.payer_details ?? ""))}</dd>
</dl>
<table class="items">
<thead><tr><th>№</th><th>Наименование</th><th class="number">Кол-во</th><th>Ед.</th><th class="number">Цена</th><th class="number">Сумма</th></tr></thead>
<tbody><tr><td>1</td><td>${invoiceItemText(invoice, spaceTitle)}</td><td class="number">1</td><td>шт.</td><td class="number">${subtotal}</td><td class="number">${subtotal}</td></tr></tbody>
</table>
<dl class="totals">${totalRows(invoice, subtotal)}</dl>
<p><strong>Всего наименований 1, на сумму ${formatRubles(total)}</strong></p>
<p><strong>${amountInWordsRu(Math.round(total / 100))}</strong></p>
<p class="note">Оплата данного счета означает согласие с условиями оказания услуг. Счет действителен в течение 5 банковских дней.</p>
<div class="signatures">
${signature("Руководитель", seller.director, seller.directorEmail)}
${signature("Бухгалтер", seller.accountant, seller.accountantEmail)}
</div>
</main>
</body>
</html>
`.html;
}

export function invoiceItemText(invoice: BillingInvoice, spaceTitle: string): string {
  const space = `«${spaceTitle.trim() || "Пространство Velmo"}»`;
  const { kind, tariff_name: tariff, billable_user_count: users = 0, token_topup_millions: millions = 0 } = invoice;
  const userCount = users > 0 ? [countOf(users, USERS)] : [];
  switch (kind) {
    case "token_topup":
      return `Дополнительные LLM-токены базовой модели для пространства ${space}, ${millions} млн.`;
    case "tariff_upgrade":
      return [`Переход пространства ${space} на тариф${tariff ? ` «${tariff}»` : ""}`, ...userCount].join(", ");
    case "member_add":
      return `Добавление участников в пространство ${space}`;
    case "contact_center_option":
      return `Подключение опции «Контакт-центр» для пространства ${space}`;
    default:
      return [`Подписка на пространство ${space}`, ...(tariff ? [`тариф «${tariff}»`] : []), ...userCount].join(", ");
  }
}

function bankBlock(seller: InvoiceSellerDetails): Markup {
  return markup`<table class="bank">
<tr><td colspan="2">${seller.bankName}<small>Банк получателя</small></td><td>БИК<br>Сч. №</td><td>${seller.bankBik}<br>${seller.bankCorrespondentAccount}</td></tr>
<tr><td>ИНН ${seller.inn}<br>КПП ${seller.kpp}</td><td rowspan="2">${seller.name}<small>Получатель</small></td><td rowspan="2">Сч. №</td><td rowspan="2">${seller.settlementAccount}</td></tr>
<tr><td><small>ИНН / КПП получателя</small></td></tr>
</table>`;
}

/** The discount includes the one-time discount, which has a row of its own. */
function totalRows(invoice: BillingInvoice, subtotal: string): Markup[] {
  const oneTime = Math.max(0, invoice.one_time_discount_kopecks ?? 0);
  const reductions = [
    ["Скидка:", (invoice.discount_kopecks ?? 0) - oneTime],
    ["Разовая скидка:", oneTime],
    ["Зачет аванса:", invoice.credit_kopecks ?? 0],
  ] as const;
  const rows = [
    ["Итого:", subtotal],
    ...reductions.flatMap(([caption, kopecks]) => (kopecks > 0 ? [[caption, `-${formatRubles(kopecks)}`]] : [])),
    ["Без налога (НДС):", "—"],
    ["Всего к оплате:", formatRubles(invoice.total_kopecks)],
  ];
  return rows.map(([caption = "", amount = ""]) => markup`<dt>${caption}</dt><dd>${amount}</dd>`);
}

function signature(role: string, name: string, email: string): Markup {
  return markup`<div><strong>${role}</strong><span></span>${joined([name, email])}</div>`;
}

function sellerLine({ name, inn, kpp, address }: InvoiceSellerDetails): string {
  return joined([name, inn && `ИНН ${inn}`, kpp && `КПП ${kpp}`, address]);
}

function payerLine({ name, inn, kpp, address }: PayerDetails): string {
  return joined([name, inn && `ИНН ${inn}`, kpp && `КПП ${kpp}`, address]);
}

function joined(parts: readonly string[]): string {
  return parts.filter(Boolean).join(", ");
}

function invoiceDate(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? formatShortDateRu(time) : longDate.format(date);
}

function escapeInvoiceHtml(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign);
}

/** Text that has been escaped already. Only `markup` makes it. */
class Markup {
  readonly html: string;

  constructor(html: string) {
    this.html = html;
  }
}

/** Whatever is put into the template is escaped, unless it is markup itself. */
function markup(template: TemplateStringsArray, ...values: (string | Markup | readonly Markup[])[]): Markup {
  return new Markup(String.raw({ raw: template }, ...values.map(htmlOf)));
}

function htmlOf(value: string | Markup | readonly Markup[]): string {
  if (typeof value === "string") return escapeInvoiceHtml(value);
  return value instanceof Markup ? value.html : value.map(({ html }) => html).join("");
}
