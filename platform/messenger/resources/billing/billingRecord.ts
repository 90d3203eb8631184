import type { BillingInvoice, SpaceBilling } from "../../../../client/records/billing.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { waitingMembers } from "./seats.ts";
import { billableUsers, billingOf, nextPayment } from "./storedBilling.ts";
import { TOKEN_PRICE_PER_MILLION, tariffById } from "./tariffs.ts";

/** `paymentOrigin` serves the page on which an invoice is paid by card. */
export function billingRecord(messenger: Messenger, space: StoredSpace, paymentOrigin: string): SpaceBilling {
  const billing = billingOf(messenger, space);
  const { balance } = billing;
  const tariff = tariffById(billing.tariffId);
  const next = billing.nextTariffId ? tariffById(billing.nextTariffId) : undefined;
  const users = billableUsers(messenger, space);
  const waiting = waitingMembers(messenger, space);
  const tokens = tariff.per_user_token_limit * users;
  return {
    period: {
      tariff_plan_id: tariff.id,
      tariff_name: tariff.name,
      tariff_kind: billing.isTrial ? "trial" : "paid",
      ends_at: timeText(billing.endsAt),
      billable_user_count: users,
      max_users: tariff.max_users,
      price_per_user_month_kopecks: tariff.price_per_user_month_kopecks,
      discount_percent: 0,
      per_user_token_limit: tariff.per_user_token_limit,
      extra_token_price_per_million_kopecks: TOKEN_PRICE_PER_MILLION,
      image_input_multiplier: 10,
      image_output_multiplier: 30,
      contact_center_enabled: billing.hasContactCenter,
      contact_center_price_month_kopecks: tariff.contact_center_price_month_kopecks ?? undefined,
    },
    tariff,
    usage: {
      billing_status: space.suspended ? "suspended" : "active",
      current_balance_kopecks: balance,
      current_subscription_due_kopecks: Math.max(0, -balance),
      credit_balance_kopecks: Math.max(0, balance),
      next_payment_at: timeText(billing.endsAt),
      next_payment_kopecks: nextPayment(messenger, space, billing),
      pending_member_add_user_count: waiting.userIds.length,
      pending_member_add_kopecks: waiting.price,
      pending_tariff_name: next?.name,
      purchased_remaining_tokens: billing.tokensBought,
      space_token_limit: tokens,
      used_weighted_tokens: Math.round(tokens * billing.tokenShareUsed),
    },
    invoices: billing.invoices.map(({ record }) => invoiceRecord(record, paymentOrigin)),
    profile: { billing_contact: billing.payerDetails, pending_tariff_plan_id: next?.id },
    user_limits: [],
  };
}

export function invoiceRecord(invoice: BillingInvoice, paymentOrigin: string): BillingInvoice {
  const { id, number, payment_method, status, total_kopecks } = invoice;
  if (payment_method !== "robokassa" || status === "paid" || status === "cancelled") return invoice;
  const fields = new URLSearchParams({
    invoice: id,
    sum: (total_kopecks / 100).toFixed(2),
    description: `Счет ${number}`,
    culture: "ru",
  });
  return { ...invoice, checkout_url: `${paymentOrigin}/checkout?${fields}` };
}
