/*
 * Tests purchases against a running sample server and client, without rendering any page. They
 * cover the cases where timing matters: a double press, a lost answer, a reading overtaken by a
 * change, and a person who signs out halfway. The last test leaves the client aside and checks the
 * server's own rules for members and payments. Server faults are set by route, and the invoice
 * download is replaced by a mock whose calls show whether a purchase was carried to its end.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { apiCreateWireInvoice } from "../../core/endpoints/billing.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { BillingInvoice, SpaceBilling } from "../../records/billing.ts";
import { spacesFeature } from "../../spaces/feature.ts";
import { pollInvoicePayment } from "./checkout/pollInvoicePayment.ts";
import { downloadInvoiceHtml } from "./invoice/downloadInvoice.ts";
import { buyInvoice, changeTariffWithPayment } from "./purchases.ts";
import { reloadSpaceBilling, spaceBilling } from "./spaceBilling.ts";

vi.mock("./invoice/downloadInvoice.ts", () => ({ downloadInvoiceHtml: vi.fn() }));

const { pavel, olga } = PEOPLE;
/**
 * Faults and request counts for invoices use this route pattern, while BILLING is the real path of
 * one space.
 */
const INVOICE = "POST /v1/spaces/:id/billing/wire-invoice";
const BILLING = `/v1/spaces/${BANK_SPACE_ID}/billing`;

// The mock is shared by the whole module, so calls from one test would otherwise count in the
// next.
beforeEach(() => vi.mocked(downloadInvoiceHtml).mockClear());

/**
 * Opens the settings of the space and reads its account before the test begins. The slice is
 * pointed at the space by hand, as no component is there to do it.
 */
async function withAccount() {
  const { server } = await startServer();
  const { app, ...client } = await startClient(server);
  app.add(spacesFeature);
  app.do.spaces.openSpaceSettings(BANK_SPACE_ID);
  app.slice(spaceBilling).set({ spaceId: BANK_SPACE_ID });
  await reloadSpaceBilling(app, BANK_SPACE_ID);
  // A function, so that each check sees the slice as it is now and not an old snapshot.
  const billing = () => app.slice(spaceBilling).get();
  const buy = () =>
    buyInvoice(app, BANK_SPACE_ID, "wire_transfer", (token) => apiCreateWireInvoice(token, BANK_SPACE_ID));
  return { ...client, app, server, billing, buy };
}

test("a double press makes one invoice; a lost answer is told, and nothing is asked for again", async () => {
  const { server, billing, buy } = await withAccount();
  // Both calls start before either has an answer. The second gives false without sending a
  // request.
  expect(await Promise.all([buy(), buy()])).toEqual([true, false]);
  expect(server.requests(INVOICE)).toHaveLength(1);
  expect(downloadInvoiceHtml).toHaveBeenCalledOnce();

  // The server does receive this request and only its answer is lost, so an invoice may exist.
  // That is why the message sends the person to the list of invoices.
  server.faults.drop(INVOICE, { lose: "answer", times: 1 });
  expect(await buy()).toBe(false);
  expect(billing().error).toMatch(/Не удалось создать счет\. Сервер не ответил.*Проверьте список счетов/);
  // One request from the double press and one from the lost answer: a hidden retry would make
  // three.
  expect(server.requests(INVOICE)).toHaveLength(2);

  // A refusal with a message of its own is shown word for word.
  server.faults.refuse(INVOICE, { status: 409, message: "Оплачивать нечего.", times: 1 });
  expect(await buy()).toBe(false);
  expect(billing().error).toBe("Оплачивать нечего.");
  expect(downloadInvoiceHtml).toHaveBeenCalledOnce();
});

test("a reading that began before a change does not undo it, and another person gets nothing", async () => {
  const { app, server, billing, signIn } = await withAccount();
  // Holds the next reading of the account, so that its answer was made before the tariff change
  // but arrives after it.
  const held = server.faults.hold(`GET ${BILLING}`, { times: 1 });
  const reading = reloadSpaceBilling(app, BANK_SPACE_ID);
  const answer = await held.next();
  await changeTariffWithPayment(app, BANK_SPACE_ID, "professional", "wire_transfer");
  answer.release();
  await reading;
  const pending = () => billing().account?.invoices?.find(({ kind }) => kind === "tariff_upgrade");
  // Had the late answer been stored, the upgrade's invoice would be missing from the account.
  expect(pending()?.target_tariff_plan_id).toBe("professional");

  const late = server.faults.hold(INVOICE);
  const buying = buyInvoice(app, BANK_SPACE_ID, "wire_transfer", (token) => apiCreateWireInvoice(token, BANK_SPACE_ID));
  // Waits until the request has reached the server; only then does the other person sign in, in
  // the middle of the purchase.
  await late.next();
  vi.mocked(downloadInvoiceHtml).mockClear();
  await signIn(olga.id);
  late.remove();
  // The answer belongs to the person who left, so the purchase counts as not done, no file is
  // downloaded and the new person sees no account.
  expect(await buying).toBe(false);
  expect(downloadInvoiceHtml).not.toHaveBeenCalled();
  expect(billing().account).toBeNull();
});

test("the payment's window closes once the server has the money, though its space has been left", async () => {
  const { app, server, billing } = await withAccount();
  const invoice = await server.request<BillingInvoice>(pavel.id, `POST ${BILLING}/checkout`);
  const { id: invoiceId, checkout_url: url = "", number, total_kopecks: total } = invoice;
  const payment = { type: "card-payment", spaceId: BANK_SPACE_ID, invoiceId, url, number, total } as const;
  app.do.navigation.showDialog(payment);
  pollInvoicePayment(app, payment);
  // Leaves the space while polling goes on, as the window must not depend on the open panel.
  app.do.navigation.closeDetailsPanel();
  // Plays the part of the payment page: the decision is posted to the checkout address without its
  // query.
  const form = new URLSearchParams({ invoice: invoiceId, decision: "pay" });
  expect(await (await fetch(url.split("?")[0] ?? "", { method: "POST", body: form })).text()).toContain("Оплачено");
  await until(() => app.slice(navigation).get().dialog === null);
  expect(billing().account?.usage.current_balance_kopecks).toBe(0);

  // Nobody is to pay for a space that is gone.
  server.faults.refuse(`GET ${BILLING}`, { status: 404 });
  // The same window is opened again, and this time a 404 on the account must close it.
  app.do.navigation.showDialog(payment);
  pollInvoicePayment(app, payment);
  await until(() => app.slice(navigation).get().dialog === null);
});

test("people beyond the tariff or its payment wait, and join when they are paid for", async () => {
  const { server } = await withAccount();
  const request = <Answer>(route: string, body?: object) => server.request<Answer>(pavel.id, route, { ...body });
  const { space } = await request<{ space: { id: string } }>("POST /v1/spaces", { title: "Филиал" });
  const path = `/v1/spaces/${space.id}`;
  // People without a phone are left out, as is the one who makes the requests.
  const others = Object.values(PEOPLE).filter(({ id, phone }) => phone && id !== pavel.id);
  // Takes people from the start of the same list each time, so a larger count includes those added
  // before.
  const add = (count: number) =>
    request(`POST ${path}/members`, { user_ids: others.slice(0, count).map(({ id }) => id) });
  // Five at once are too many for the new space's tariff, while one alone fits.
  await expect(add(5)).rejects.toMatchObject({ code: "tariff_user_limit_exceeded" });
  await add(1);

  // Asks for something payable, pays for it by card and returns the account as read afterwards.
  const pay = async (route: string, body?: object) => {
    const answer = await request<SpaceBilling & BillingInvoice>(route, body);
    // The routes answer in two shapes: an account, whose first invoice is taken, or the invoice
    // itself.
    const { id = "", checkout_url: url = "" } = answer.invoices?.[0] ?? answer;
    const form = new URLSearchParams({ invoice: id, decision: "pay" });
    await fetch(url.split("?")[0] ?? "", { method: "POST", body: form });
    return request<SpaceBilling>(`GET ${path}/billing`);
  };
  const upgraded = await pay(`POST ${path}/billing/tariff-change`, {
    tariff_plan_id: "minimal",
    payment_method: "robokassa",
  });
  // Two are billed: the owner and the one member added above.
  expect(upgraded.period).toMatchObject({ tariff_plan_id: "minimal", tariff_kind: "paid", billable_user_count: 2 });
  // Three are asked for, but the first is already a member, so two wait for payment. Once it is
  // made, the count goes from 2 to 4.
  await expect(add(3)).rejects.toMatchObject({ code: "member_add_payment_required" });
  const grown = await pay(`POST ${path}/billing/member-add-checkout`);
  expect(grown.period.billable_user_count).toBe(4);
  const equipped = await pay(`POST ${path}/billing/contact-center-option`, { payment_method: "robokassa" });
  expect(equipped.period.contact_center_enabled).toBe(true);
  await expect(server.request(olga.id, `GET ${BILLING}`)).rejects.toMatchObject({ status: 403 });
});
