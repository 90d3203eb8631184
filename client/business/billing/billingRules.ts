import { asRecord, clamp, trimmedText } from "../../../shared/untrusted.ts";
import type { PluralForms } from "../../look/plural.ts";
import type { BillingInvoice, InvoiceKind, PaymentMethod, SpaceBilling } from "../../records/billing.ts";

export interface PayerDetails {
  readonly name: string;
  readonly inn: string;
  readonly kpp: string;
  readonly address: string;
}

/** Both in millions: the step is the least that can be bought, too. */
export const TOKEN_TOPUP_STEP_MILLIONS = 10;
export const TOKEN_TOPUP_MAX_MILLIONS = 100;

export const USERS: PluralForms = ["пользователь", "пользователя", "пользователей"];

export const emptyPayerDetails: PayerDetails = { name: "", inn: "", kpp: "", address: "" };

const wholeRubles = new Intl.NumberFormat("ru-RU", { style: "currency", currency: "RUB", maximumFractionDigits: 0 });
const wholeNumber = new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 0 });
const oneDigit = new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 1 });
const shortDate = new Intl.DateTimeFormat("ru-RU", { day: "2-digit", month: "short", year: "numeric" });

const KIND_LABELS: Record<InvoiceKind, string> = {
  subscription: "Подписка",
  token_topup: "Дополнительные токены",
  tariff_upgrade: "Смена тарифа",
  member_add: "Добавление участников",
  contact_center_option: "Контакт-центр",
};
const STATUS_LABELS: Record<BillingInvoice["status"], string> = {
  issued: "выставлен",
  pending: "ожидает оплаты",
  paid: "оплачен",
  cancelled: "отменен",
};
const METHOD_LABELS: Record<PaymentMethod, string> = { wire_transfer: "счет", robokassa: "карта" };

export function formatRubles(kopecks: number | null | undefined): string {
  return wholeRubles.format((kopecks ?? 0) / 100);
}

export function formatSignedRubles(kopecks: number | null | undefined): string {
  const amount = kopecks ?? 0;
  return amount < 0 ? `-${formatRubles(-amount)}` : formatRubles(amount);
}

export function formatTokenCount(count: number | null | undefined): string {
  return wholeNumber.format(count ?? 0);
}

export function formatShortDateRu(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : shortDate.format(date);
}

export function billingBalanceHint({ usage }: SpaceBilling): string {
  const { current_subscription_due_kopecks: due = 0, credit_balance_kopecks: credit = 0 } = usage;
  if (due > 0) return `К оплате ${formatRubles(due)}`;
  return credit > 0 ? `Кредит ${formatRubles(credit)}` : "Нет задолженности";
}

export function contactCenterPriceText(kopecks: number | null | undefined): string {
  if (kopecks === null || kopecks === undefined) return "Недоступен на тарифе";
  return kopecks > 0 ? `+ ${formatRubles(kopecks)} в месяц` : "Включено без доплаты";
}

export function roundTokenTopupMillions(text: string): number {
  const typed = Number.parseInt(text, 10);
  if (!(typed > 0)) return TOKEN_TOPUP_STEP_MILLIONS;
  return Math.ceil(typed / TOKEN_TOPUP_STEP_MILLIONS) * TOKEN_TOPUP_STEP_MILLIONS;
}

export function tokenUsageUsedText(limit = 0, used = 0): string {
  const percent = tokenUsagePercent(limit, used);
  if (percent > 0 && percent < 0.1) return "< 0,1%";
  return `${percent < 10 ? oneDigit.format(percent) : Math.round(percent)}%`;
}

export function tokenUsagePercent(limit = 0, used = 0): number {
  if (limit <= 0) return used > 0 ? 100 : 0;
  return clamp((used / limit) * 100, 0, 100);
}

export function invoiceKindLabel(kind: InvoiceKind): string {
  return KIND_LABELS[kind] ?? kind;
}

export function invoiceStatusLabel(status: BillingInvoice["status"]): string {
  return STATUS_LABELS[status] ?? status;
}

export function paymentMethodLabel(method: PaymentMethod): string {
  return METHOD_LABELS[method] ?? method;
}

export function isUnpaid({ status }: BillingInvoice): boolean {
  return status === "issued" || status === "pending";
}

export function pendingTariffUpgradeInvoice(account: SpaceBilling): BillingInvoice | undefined {
  return pendingInvoice(account, "tariff_upgrade");
}

export function pendingContactCenterInvoice(account: SpaceBilling): BillingInvoice | undefined {
  return pendingInvoice(account, "contact_center_option");
}

function pendingInvoice({ invoices }: SpaceBilling, kind: InvoiceKind): BillingInvoice | undefined {
  return invoices?.find((invoice) => invoice.kind === kind && isUnpaid(invoice));
}

/** Details that were typed before there were four fields are one plain text, even if it reads as a number. */
export function parsePayerDetails(text: string): PayerDetails {
  const name = text.trim();
  if (!name.startsWith("{")) return { ...emptyPayerDetails, name };
  try {
    const fields = asRecord(JSON.parse(name));
    const field = (key: keyof PayerDetails) =>
      typeof fields[key] === "number" ? String(fields[key]) : trimmedText(fields[key]);
    return { name: field("name"), inn: field("inn"), kpp: field("kpp"), address: field("address") };
  } catch {
    return { ...emptyPayerDetails, name };
  }
}

export function serializePayerDetails({ name, inn, kpp, address }: PayerDetails): string {
  const details = { name: name.trim(), inn: inn.trim(), kpp: kpp.trim(), address: address.trim() };
  return Object.values(details).some(Boolean) ? JSON.stringify(details) : "";
}
