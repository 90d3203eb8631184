import { expect, test } from "vitest";
import type { BillingInvoice, SpaceBilling } from "../../../../client/records/billing.ts";
import type { SpaceSnapshot } from "../../../../client/records/space.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { callerAs, testServer } from "../../testClient.ts";

const BILLING = `/v1/spaces/${BANK_SPACE_ID}/billing`;

const pay = ({ id, checkout_url = "" }: BillingInvoice) =>
  fetch(checkout_url.split("?")[0] ?? "", {
    method: "POST",
    body: new URLSearchParams({ invoice: id, decision: "pay" }),
  });

test("those added one after the other join with one payment, and once they have left none is due again", async () => {
  const call = callerAs(await testServer(), PEOPLE.pavel);
  const { space } = await call<SpaceSnapshot>("POST /v1/spaces", { title: "Филиал" });
  const path = `/v1/spaces/${space.id}`;
  const plan = { tariff_plan_id: "minimal", payment_method: "robokassa" };
  const { invoices = [] } = await call<SpaceBilling>(`POST ${path}/billing/tariff-change`, plan);
  for (const invoice of invoices) await pay(invoice);
  const newcomers = [PEOPLE.viktor.id, PEOPLE.olga.id];
  for (const id of newcomers) {
    expect(await call(`POST ${path}/members`, { user_ids: [id] })).toMatchObject({ http: 402 });
  }
  await pay(await call<BillingInvoice>(`POST ${path}/billing/member-add-checkout`));
  for (const id of newcomers) expect(await call(`DELETE ${path}/members/${id}`)).toMatchObject({ http: 200 });
  const { usage } = await call<SpaceBilling>(`GET ${path}/billing`);
  expect(usage?.pending_member_add_user_count).toBe(0);
});

test("paying a debt leaves the next month's invoice as it is, which another payer gets anew", async () => {
  const call = callerAs(await testServer(), PEOPLE.pavel);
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
