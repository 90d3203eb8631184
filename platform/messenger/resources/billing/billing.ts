import type { BillingInvoice, InvoiceKind, PaymentMethod } from "../../../../client/records/billing.ts";
import { type Payable, startPaymentPage } from "../../../payment/paymentPage.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { callerSpace, requireSpaceManager } from "../spaces/spaceRules.ts";
import { billingRecord, invoiceRecord } from "./billingRecord.ts";
import { waitingMembers } from "./seats.ts";
import { settleInvoice, settleTransfers } from "./settlement.ts";
import { billableUsers, billingOf, issueInvoice, nextPayment } from "./storedBilling.ts";
import { monthlyPrice, TARIFFS, tariffById, TOKEN_PRICE_PER_MILLION } from "./tariffs.ts";

type Bill = { kind: InvoiceKind; total: number; memberIds?: string[] } & Partial<BillingInvoice>;

const TRANSFER_MS = 60_000;
const MAX_TOPUP_MILLIONS = 100;

/** The account of each space, which only its managers see. */
export function billing(messenger: Messenger): void {
  const { organisation } = messenger;
  let paymentPage: Promise<string> | undefined;
  const paymentOrigin = () => (paymentPage ??= startPaymentPage(payable, messenger.closing));

  /** The invoice that the payment page asks about by its id. */
  function payable(invoiceId: string): Payable | undefined {
    for (const space of organisation.spaces.values()) {
      const invoice = billingOf(messenger, space).invoices.find(({ record }) => record.id === invoiceId);
      const { record } = invoice ?? {};
      if (!invoice || !record || record.payment_method !== "robokassa" || record.status === "cancelled") continue;
      const { number, total_kopecks: total, status } = record;
      return { number, total, isPaid: status === "paid", pay: () => settleInvoice(messenger, space, invoice) };
    }
    return undefined;
  }

  function managedSpace(request: SignedRequest): StoredSpace {
    const space = callerSpace(organisation, request);
    requireSpaceManager(space, request.user.id);
    settleTransfers(messenger, space);
    return space;
  }

  function issue(space: StoredSpace, method: PaymentMethod, { total, memberIds, ...content }: Bill): BillingInvoice {
    if (total <= 0) throw new Refusal(409, "nothing_to_pay", "Оплачивать нечего: задолженности нет.");
    const account = billingOf(messenger, space);
    const invoice = issueInvoice(account, { ...content, payment_method: method, total_kopecks: total }, memberIds);
    if (method === "wire_transfer" && messenger.settings.answers) invoice.bankPaysAt ??= Date.now() + TRANSFER_MS;
    return invoice.record;
  }

  /** One thing to buy, which both endpoints bill alike. */
  function purchaseRoutes(prefix: string, billFor: (space: StoredSpace, body: RequestBody) => Bill): void {
    for (const [ending, method] of [
      ["wire-invoice", "wire_transfer"],
      ["checkout", "robokassa"],
    ] as const) {
      messenger.route(`POST /v1/spaces/:id/billing/${prefix}${ending}`, async (request) => {
        const space = managedSpace(request);
        return invoiceRecord(issue(space, method, billFor(space, request.body)), await paymentOrigin());
      });
    }
  }

  function accountRoute(pattern: string, change?: (space: StoredSpace, body: RequestBody) => void): void {
    messenger.route(pattern, async (request) => {
      const space = managedSpace(request);
      change?.(space, request.body);
      return billingRecord(messenger, space, await paymentOrigin());
    });
  }

  function subscription(space: StoredSpace, total: number): Bill {
    const { name } = tariffById(billingOf(messenger, space).tariffId);
    return {
      kind: "subscription",
      total,
      tariff_name: name,
      billable_user_count: billableUsers(messenger, space),
    };
  }

  messenger.route("GET /v1/billing/tariffs", () => ({ tariffs: TARIFFS }));

  accountRoute("GET /v1/spaces/:id/billing");

  accountRoute("PATCH /v1/spaces/:id/billing", (space, body) => {
    billingOf(messenger, space).payerDetails = body.text("billing_contact");
  });

  purchaseRoutes("", (space) => subscription(space, -billingOf(messenger, space).balance));

  purchaseRoutes("next-period-", (space) =>
    subscription(space, nextPayment(messenger, space, billingOf(messenger, space))),
  );

  purchaseRoutes("member-add-", (space) => {
    const { userIds, price } = waitingMembers(messenger, space);
    return { kind: "member_add", total: price, billable_user_count: userIds.length, memberIds: userIds };
  });

  purchaseRoutes("token-topups/", (_, body) => {
    const millions = body.number("millions");
    if (!Number.isInteger(millions) || millions < 1 || millions > MAX_TOPUP_MILLIONS) {
      throw new Refusal(400, "invalid_topup", `За один раз можно купить от 1 до ${MAX_TOPUP_MILLIONS} млн токенов.`);
    }
    return { kind: "token_topup", total: millions * TOKEN_PRICE_PER_MILLION, token_topup_millions: millions };
  });

  accountRoute("POST /v1/spaces/:id/billing/contact-center-option", (space, body) => {
    const { tariffId, hasContactCenter } = billingOf(messenger, space);
    const price = tariffById(tariffId).contact_center_price_month_kopecks;
    if (hasContactCenter) throw new Refusal(409, "already_enabled", "Контакт-центр уже включен.");
    if (typeof price !== "number") throw new Refusal(409, "not_offered", "На этом тарифе контакт-центра нет.");
    if (price === 0) billingOf(messenger, space).hasContactCenter = true;
    else issue(space, methodOf(body), { kind: "contact_center_option", total: price });
  });

  accountRoute("POST /v1/spaces/:id/billing/tariff-change", (space, body) => {
    const account = billingOf(messenger, space);
    const next = TARIFFS.find(({ id }) => id === body.text("tariff_plan_id"));
    if (!next || next.id === account.tariffId) throw new Refusal(400, "invalid_tariff", "Выберите другой тариф.");
    const users = billableUsers(messenger, space);
    if (next.max_users > 0 && users > next.max_users) {
      const text = `На тарифе «${next.name}» может быть не больше ${next.max_users} участников, а в пространстве их ${users}.`;
      throw new Refusal(409, "tariff_too_small", text);
    }
    if (!body.text("payment_method")) return void (account.nextTariffId = next.id);
    const price = monthlyPrice(next, users, account.hasContactCenter);
    const paid = account.isTrial ? 0 : monthlyPrice(tariffById(account.tariffId), users, account.hasContactCenter);
    issue(space, methodOf(body), {
      kind: "tariff_upgrade",
      total: Math.max(price - paid, 100),
      subtotal_kopecks: price,
      credit_kopecks: Math.min(paid, price - 100),
      tariff_name: next.name,
      target_tariff_plan_id: next.id,
      billable_user_count: users,
    });
  });
}

function methodOf(body: RequestBody): PaymentMethod {
  const method = body.text("payment_method");
  if (method === "wire_transfer" || method === "robokassa") return method;
  throw new Refusal(400, "invalid_payment_method", "Такого способа оплаты нет.");
}
