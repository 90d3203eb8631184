import type { BillingInvoice } from "../../../../client/records/billing.ts";
import { userById } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { admitToSpace } from "../spaces/admission.ts";
import { tellSpace } from "../spaces/spaceRules.ts";
import { billingOf, type StoredInvoice } from "./storedBilling.ts";

/** What was bought takes effect. A second payment of the same invoice changes nothing. */
export function settleInvoice(messenger: Messenger, space: StoredSpace, invoice: StoredInvoice): void {
  const { record, memberIds = [] } = invoice;
  if (record.status === "paid" || record.status === "cancelled") return;
  record.status = "paid";
  const billing = billingOf(messenger, space);
  switch (record.kind) {
    case "subscription":
      billing.balance += record.total_kopecks;
      if (billing.balance >= 0) space.suspended = false;
      break;
    case "token_topup":
      billing.tokensBought += (record.token_topup_millions ?? 0) * 1_000_000;
      break;
    case "contact_center_option":
      billing.hasContactCenter = true;
      break;
    case "tariff_upgrade":
      billing.tariffId = record.target_tariff_plan_id ?? billing.tariffId;
      billing.nextTariffId = undefined;
      billing.isTrial = false;
      billing.seats = Math.max(billing.seats, record.billable_user_count ?? 0);
      break;
    case "member_add":
      billing.seats += memberIds.length;
      admitToSpace(
        messenger,
        space,
        memberIds.map((id) => userById(messenger.organisation, id)),
      );
  }
  // The other way of paying for the same thing is no longer on offer.
  for (const { record: other } of billing.invoices) {
    if (other.status !== "paid" && isSameThing(record, other)) other.status = "cancelled";
  }
  tellSpace(messenger, space, "space.folders.updated");
  messenger.changed();
}

/** Tokens can be bought twice. A debt and the next month are both bills for the subscription, of different amounts. */
function isSameThing(one: BillingInvoice, other: BillingInvoice): boolean {
  if (one.kind !== other.kind || one.kind === "token_topup") return false;
  if (one.kind === "subscription") return one.total_kopecks === other.total_kopecks;
  return one.target_tariff_plan_id === other.target_tariff_plan_id;
}

/** The bank's clerk is quick: a transfer is confirmed after a minute. */
export function settleTransfers(messenger: Messenger, space: StoredSpace): void {
  for (const invoice of billingOf(messenger, space).invoices) {
    if (invoice.bankPaysAt && invoice.bankPaysAt <= Date.now()) settleInvoice(messenger, space, invoice);
  }
}
