import { expect, test } from "vitest";
import type { BillingInvoice, SpaceBilling } from "../../../../client/records/billing.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { callerAs, testServer } from "../../testClient.ts";

const BILLING = `/v1/spaces/${BANK_SPACE_ID}/billing`;

test("paying a debt leaves the next month's invoice as it is, which another payer gets anew", async () => {
  const call = callerAs(await testServer(), PEOPLE.pavel);
  const pay = ({ id, checkout_url = "" }: BillingInvoice) =>
    fetch(checkout_url.split("?")[0] ?? "", {
      method: "POST",
      body: new URLSearchParams({ invoice: id, decision: "pay" }),
    });
  const billNextMonth = () => call<BillingInvoice>(`POST ${BILLING}/next-period-wire-invoice`);
  const statusOf = async ({ id }: BillingInvoice) =>
    (await call<SpaceBilling>(`GET ${BILLING}`)).invoices?.find((invoice) => invoice.id === id)?.status;

  const first = await billNextMonth();
  await pay(await call<BillingInvoice>(`POST ${BILLING}/checkout`));
  expect([await statusOf(first), (await billNextMonth()).id]).toEqual(["issued", first.id]);

  await call(`PATCH ${BILLING}`, { billing_contact: "ООО «Ромашка»" });
  const second = await billNextMonth();
  expect([await statusOf(first), second.payer_details]).toEqual(["cancelled", "ООО «Ромашка»"]);

  await pay(await call<BillingInvoice>(`POST ${BILLING}/next-period-checkout`));
  expect([await statusOf(second), (await billNextMonth()).http]).toEqual(["cancelled", 409]);
});
