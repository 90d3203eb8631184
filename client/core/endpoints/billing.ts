// Everything can be paid in two ways: a checkout is paid by card at its `checkout_url`, a wire invoice through a bank.
import type { BillingInvoice, PaymentMethod, SpaceBilling, TariffPlan } from "../../records/billing.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

export function apiGetSpaceBilling(token: string, spaceId: string) {
  return apiRequest<SpaceBilling>(billingPath(spaceId), { token });
}

export function apiUpdateSpaceBilling(token: string, spaceId: string, change: { billing_contact: string }) {
  return apiRequest<SpaceBilling>(billingPath(spaceId), { method: "PATCH", token, body: change });
}

export function apiListTariffs(token: string) {
  return apiRequest<{ tariffs?: TariffPlan[] }>("/v1/billing/tariffs", { token });
}

/** Without a payment method the change takes effect with the next period. */
export function apiChangeTariff(token: string, spaceId: string, tariffPlanId: string, paymentMethod?: PaymentMethod) {
  const body = { tariff_plan_id: tariffPlanId, payment_method: paymentMethod };
  return apiRequest<SpaceBilling>(`${billingPath(spaceId)}/tariff-change`, { method: "POST", token, body });
}

export function apiBuyContactCenterOption(token: string, spaceId: string, paymentMethod: PaymentMethod) {
  const body = { payment_method: paymentMethod };
  return apiRequest<SpaceBilling>(`${billingPath(spaceId)}/contact-center-option`, { method: "POST", token, body });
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
