import { randomUUID } from "node:crypto";
import type { BillingInvoice } from "../../../../client/records/billing.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { sampleBilling } from "./sampleBilling.ts";
import { monthlyPrice, tariffById } from "./tariffs.ts";

export interface StoredInvoice {
  /** As clients get it, without the address of its payment page. */
  record: BillingInvoice;
  /** Who joins the space once it is paid. */
  memberIds?: string[];
  /** When the played bank confirms the transfer. */
  bankPaysAt?: number;
}

/** Amounts are in kopecks. */
export interface StoredBilling {
  tariffId: string;
  isTrial: boolean;
  /** From the next period on. */
  nextTariffId?: string;
  endsAt: number;
  /** So many people are paid for in this period. */
  seats: number;
  /** Negative for a debt. */
  balance: number;
  hasContactCenter: boolean;
  tokensBought: number;
  /** Of the period's limit. */
  tokenShareUsed: number;
  payerDetails: string;
  /** Newest first. */
  invoices: StoredInvoice[];
}

const TRIAL_DAYS = 14;
const DAY = 86_400_000;

/** A new space tries the smallest tariff for free. */
export function billingOf(messenger: Messenger, space: StoredSpace): StoredBilling {
  const accounts = messenger.keep("billing", () => sampleBilling(Date.now()));
  const billing = accounts.get(space.id) ?? {
    tariffId: "start",
    isTrial: true,
    endsAt: space.createdAt + TRIAL_DAYS * DAY,
    seats: 0,
    balance: 0,
    hasContactCenter: false,
    tokensBought: 0,
    tokenShareUsed: 0,
    payerDetails: "",
    invoices: [],
  };
  accounts.set(space.id, billing);
  while (billing.endsAt <= Date.now()) beginNextPeriod(messenger, space, billing);
  // A suspended space owes a month at least.
  if (space.suspended && billing.balance >= 0) billing.balance = -priceOfMonth(messenger, space, billing);
  return billing;
}

/** Agents cost nothing. */
export function billableUsers({ organisation }: Messenger, space: StoredSpace): number {
  return space.roles
    .keys()
    .filter((id) => !organisation.users.get(id)?.isVirtual)
    .toArray().length;
}

export function priceOfMonth(messenger: Messenger, space: StoredSpace, billing: StoredBilling): number {
  const tariff = tariffById(billing.nextTariffId ?? billing.tariffId);
  return monthlyPrice(tariff, billableUsers(messenger, space), billing.hasContactCenter);
}

/** What is left of the next month's price once the credit has been counted. */
export function nextPayment(messenger: Messenger, space: StoredSpace, billing: StoredBilling): number {
  if (billing.isTrial) return 0;
  return Math.max(0, priceOfMonth(messenger, space, billing) - Math.max(0, billing.balance));
}

/** The same thing that still waits for the same payment is not billed twice, but anew for another payer. */
export function issueInvoice(
  { invoices, payerDetails }: StoredBilling,
  content: Pick<BillingInvoice, "kind" | "payment_method" | "total_kopecks"> & Partial<BillingInvoice>,
  memberIds?: string[],
): StoredInvoice {
  const { kind, payment_method: method, total_kopecks: total, tariff_name: tariff } = content;
  const waiting = invoices.find(
    ({ record }) =>
      record.status !== "paid" &&
      record.status !== "cancelled" &&
      record.kind === kind &&
      record.payment_method === method &&
      record.total_kopecks === total &&
      record.tariff_name === tariff,
  );
  if (waiting?.record.payer_details === payerDetails) return waiting;
  if (waiting) waiting.record.status = "cancelled";
  const now = new Date();
  const invoice: StoredInvoice = {
    record: {
      subtotal_kopecks: total,
      ...content,
      id: randomUUID(),
      status: method === "wire_transfer" ? "issued" : "pending",
      number: `${now.getFullYear()}-${String(600 + invoices.length).padStart(4, "0")}`,
      created_at: now.toISOString(),
      payer_details: payerDetails,
    },
    memberIds,
  };
  invoices.unshift(invoice);
  return invoice;
}

function beginNextPeriod(messenger: Messenger, space: StoredSpace, billing: StoredBilling): void {
  if (!billing.isTrial) billing.balance -= priceOfMonth(messenger, space, billing);
  billing.tariffId = billing.nextTariffId ?? billing.tariffId;
  billing.nextTariffId = undefined;
  billing.seats = billableUsers(messenger, space);
  billing.tokenShareUsed = 0;
  const end = new Date(billing.endsAt);
  billing.endsAt = end.setMonth(end.getMonth() + 1);
}
