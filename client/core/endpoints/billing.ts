// Everything can be paid in two ways: a checkout is paid by card at its `checkout_url`, a wire invoice through a bank.
import type { BillingInvoice, PaymentMethod, SpaceBilling, TariffPlan } from "../../records/billing.ts";
import { knowFields, listOf, number, record, recordOf, records, text } from "../../records/soundRecords.ts";
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";
import { withFields } from "./withFields.ts";

knowFields("billing_contact payment_method", text);
knowFields("min_users max_users image_input_multiplier image_output_multiplier token_topup_millions", number);
knowFields("tariff profile", record);
// The usage of an outside account is a list.
knowFields("usage", (value) => record(value) ?? records(value));
knowFields("invoices user_limits", records);
// Nobody can choose one whose price is not known.
const tariff = recordOf("id price_per_user_month_kopecks", {
  code: "",
  name: "",
  min_users: 1,
  max_users: 0,
  per_user_token_limit: 0,
});
knowFields("tariffs", listOf(tariff));
knowFields(
  "period",
  recordOf("", { tariff_name: "", ends_at: "", max_users: 0, billable_user_count: 0, per_user_token_limit: 0 }),
);

export function apiGetSpaceBilling(token: string, spaceId: string) {
  return askForBilling(billingPath(spaceId), { token });
}

export function apiUpdateSpaceBilling(token: string, spaceId: string, change: { billing_contact: string }) {
  return askForBilling(billingPath(spaceId), { method: "PATCH", token, body: change });
}

export function apiListTariffs(token: string) {
  return apiRequest<{ tariffs?: TariffPlan[] }>("/v1/billing/tariffs", { token });
}

/** Without a payment method the change takes effect with the next period. */
export function apiChangeTariff(token: string, spaceId: string, tariffPlanId: string, paymentMethod?: PaymentMethod) {
  const body = { tariff_plan_id: tariffPlanId, payment_method: paymentMethod };
  return askForBilling(`${billingPath(spaceId)}/tariff-change`, { method: "POST", token, body });
}

export function apiBuyContactCenterOption(token: string, spaceId: string, paymentMethod: PaymentMethod) {
  const body = { payment_method: paymentMethod };
  return askForBilling(`${billingPath(spaceId)}/contact-center-option`, { method: "POST", token, body });
}

export function apiCreateWireInvoice(token: string, spaceId: string) {
  return issueInvoice(token, spaceId, "wire-invoice");
}

export function apiCreateCheckout(token: string, spaceId: string) {
  return issueInvoice(token, spaceId, "checkout");
}

export function apiCreateNextPeriodWireInvoice(token: string, spaceId: string) {
  return issueInvoice(token, spaceId, "next-period-wire-invoice");
}

export function apiCreateNextPeriodCheckout(token: string, spaceId: string) {
  return issueInvoice(token, spaceId, "next-period-checkout");
}

export function apiCreateMemberAddWireInvoice(token: string, spaceId: string) {
  return issueInvoice(token, spaceId, "member-add-wire-invoice");
}

export function apiCreateMemberAddCheckout(token: string, spaceId: string) {
  return issueInvoice(token, spaceId, "member-add-checkout");
}

/** `millions` of AI tokens. */
export function apiCreateTokenTopupWireInvoice(token: string, spaceId: string, millions: number) {
  return issueInvoice(token, spaceId, "token-topups/wire-invoice", { millions });
}

export function apiCreateTokenTopupCheckout(token: string, spaceId: string, millions: number) {
  return issueInvoice(token, spaceId, "token-topups/checkout", { millions });
}

/** The server wants a record even where there is nothing to say. */
function issueInvoice(token: string, spaceId: string, resource: string, body: object = {}) {
  return apiRequest<BillingInvoice>(`${billingPath(spaceId)}/${resource}`, { method: "POST", token, body });
}

function billingPath(spaceId: string): string {
  return route`/v1/spaces/${spaceId}/billing`;
}

function askForBilling(path: string, options: ApiRequestOptions): Promise<SpaceBilling> {
  return apiRequest<SpaceBilling>(path, options).then(withFields("period", "usage"));
}
