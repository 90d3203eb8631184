import { findSpace } from "../../conversations/list/conversationList.ts";
import { apiBuyContactCenterOption, apiChangeTariff, apiUpdateSpaceBilling } from "../../core/endpoints/billing.ts";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { describeFailure, isNetworkErrorMessage } from "../../core/requests/networkErrors.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { BillingInvoice, PaymentMethod } from "../../records/billing.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import {
  pendingContactCenterInvoice,
  pendingTariffUpgradeInvoice,
  serializePayerDetails,
  type PayerDetails,
} from "./billingRules.ts";
import { downloadInvoiceHtml } from "./invoice/downloadInvoice.ts";
import { heldAccount, noteBillingChange, reloadSpaceBilling, spaceBilling } from "./spaceBilling.ts";

const UNANSWERED =
  "Сервер не ответил, поэтому неизвестно, выполнено ли действие. Проверьте список счетов, прежде чем повторить.";

/** Without a checkout address there is nothing to pay by card. */
export function openCardCheckout(app: AppRuntime, spaceId: string, invoice: BillingInvoice): void {
  const { id, checkout_url: url, number, total_kopecks: total } = invoice;
  if (url) app.do.navigation.showDialog({ type: "card-payment", spaceId, invoiceId: id, url, number, total });
}

export function downloadInvoice(app: AppRuntime, spaceId: string, invoice: BillingInvoice): void {
  downloadInvoiceHtml(invoice, findSpace(app, spaceId)?.title ?? "");
}

/** For what the server answers with its invoice: the account is read again before the invoice is handed over. */
export function buyInvoice(
  app: AppRuntime,
  spaceId: string,
  method: PaymentMethod,
  request: (token: string) => Promise<BillingInvoice>,
): Promise<boolean> {
  return changeBilling(app, spaceId, "Не удалось создать счет", async (token) => {
    const invoice = await request(token);
    noteBillingChange(app, spaceId);
    // The invoice exists: a failure to show it in the list is not a failure to buy.
    await reloadSpaceBilling(app, spaceId).catch((error: unknown) =>
      console.warn("[billing] the account was not read after a purchase", error),
    );
    return () => handOver(app, spaceId, method, invoice);
  });
}

export function buyContactCenterOption(app: AppRuntime, spaceId: string, method: PaymentMethod): Promise<boolean> {
  return changeBilling(app, spaceId, "Не удалось включить контакт-центр", async (token) => {
    const account = await apiBuyContactCenterOption(token, spaceId, method);
    noteBillingChange(app, spaceId, account);
    return () => handOver(app, spaceId, method, pendingContactCenterInvoice(account));
  });
}

export async function changeTariffWithPayment(
  app: AppRuntime,
  spaceId: string,
  planId: string,
  method: PaymentMethod,
): Promise<boolean> {
  if (!isOtherPlan(app, spaceId, planId)) return false;
  return changeBilling(app, spaceId, "Не удалось сменить тариф", async (token) => {
    const account = await apiChangeTariff(token, spaceId, planId, method);
    noteBillingChange(app, spaceId, account);
    return () => handOver(app, spaceId, method, pendingTariffUpgradeInvoice(account));
  });
}

export async function scheduleTariffDowngrade(app: AppRuntime, spaceId: string, planId: string): Promise<boolean> {
  if (!isOtherPlan(app, spaceId, planId)) return false;
  return changeBilling(app, spaceId, "Не удалось запланировать смену тарифа", async (token) =>
    noteBillingChange(app, spaceId, await apiChangeTariff(token, spaceId, planId)),
  );
}

/** Repeating it does no harm. */
export function savePayerDetails(app: AppRuntime, spaceId: string, details: PayerDetails): Promise<boolean> {
  return changeBilling(
    app,
    spaceId,
    "Не удалось сохранить реквизиты",
    async (token) => {
      const change = { billing_contact: serializePayerDetails(details) };
      noteBillingChange(app, spaceId, await apiUpdateSpaceBilling(token, spaceId, change));
    },
    "Проверьте соединение и попробуйте снова.",
  );
}

/**
 * One change at a time, and none twice: a lost answer is said to be lost, and the account is read to show what has
 * come of it. What `change` returns runs afterwards, unless the person has left. Tells whether the change was made.
 */
async function changeBilling(
  app: AppRuntime,
  spaceId: string,
  failureText: string,
  change: (token: string) => Promise<(() => void) | void>,
  unansweredText = UNANSWERED,
): Promise<boolean> {
  const login = currentLogin(app);
  // A second press may come before the buttons have been disabled.
  if (!login || app.slice(statusLine).get().busy) return false;
  const tell = (error: string) => {
    if (app.slice(spaceBilling).get().spaceId === spaceId) app.slice(spaceBilling).set({ error });
  };
  tell("");
  try {
    const finish = await app.do.status.whileBusy(() => change(login.accessToken));
    if (!login.isCurrent()) return false;
    finish?.();
    return true;
  } catch (error) {
    if (!login.isCurrent()) return false;
    const isAnswered = error instanceof ApiRequestError && !isNetworkErrorMessage(error.message);
    const text = isAnswered ? describeFailure(error, failureText) : `${failureText}. ${unansweredText}`;
    tell(text);
    // The next visit reads the account anew, and would not show it.
    const { isShown, spaceId: shownId } = app.slice(spaceBilling).get();
    if (!isShown || shownId !== spaceId) app.do.status.setErrorText(text);
    if (!isAnswered) void reloadSpaceBilling(app, spaceId).catch(() => undefined);
    return false;
  }
}

function isOtherPlan(app: AppRuntime, spaceId: string, planId: string): boolean {
  return planId !== "" && planId !== heldAccount(app, spaceId)?.period.tariff_plan_id;
}

function handOver(app: AppRuntime, spaceId: string, method: PaymentMethod, invoice: BillingInvoice | undefined): void {
  if (!invoice) return;
  if (method === "wire_transfer") downloadInvoice(app, spaceId, invoice);
  else openCardCheckout(app, spaceId, invoice);
}
