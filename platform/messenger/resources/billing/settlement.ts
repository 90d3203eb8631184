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
    const isSame = other.kind === record.kind && other.target_tariff_plan_id === record.target_tariff_plan_id;
    if (isSame && other.status !== "paid" && record.kind !== "token_topup") other.status = "cancelled";
  }
  tellSpace(messenger, space, "space.folders.updated");
  messenger.changed();
}

/** The bank's clerk is quick: a transfer is confirmed after a minute. */
export function settleTransfers(messenger: Messenger, space: StoredSpace): void {
  for (const invoice of billingOf(messenger, space).invoices) {
    if (invoice.bankPaysAt && invoice.bankPaysAt <= Date.now()) settleInvoice(messenger, space, invoice);
  }
}
