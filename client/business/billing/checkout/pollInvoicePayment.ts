import { hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import { createAccountTimer } from "../../../runtime/accountTimer.ts";
import { defineResource, type AppRuntime } from "../../../runtime/runtime.ts";
import { shownSpaceId } from "../../../spaces/spaceState.ts";
import { reloadSpaceBilling } from "../spaceBilling.ts";

export interface CardPaymentSession {
  readonly spaceId: string;
  readonly invoiceId: string;
  readonly url: string;
  readonly number: string;
  readonly total: number;
}

const POLL_MS = 2500;
const WATCHED_MS = 120_000;

const paymentWatch = defineResource("paymentWatch", "account", (app) => ({
  timer: createAccountTimer(app),
  payment: null as CardPaymentSession | null,
}));

/**
 * Reads the account until the invoice is paid or its space is gone, and then closes the payment's window. It goes on for
 * two minutes while that window or the page of the space is open, but not without a session. One invoice is watched at a
 * time.
 */
export function pollInvoicePayment(app: AppRuntime, payment: CardPaymentSession): void {
  const { spaceId, invoiceId } = payment;
  const watch = app.resource(paymentWatch);
  watch.payment = payment;
  const endsAt = Date.now() + WATCHED_MS;
  const isShown = () => app.slice(navigation).get().dialog === payment;

  async function look() {
    if (shownSpaceId(app) !== spaceId && !isShown()) return;
    const account = await reloadSpaceBilling(app, spaceId).catch((error: unknown) =>
      hasErrorStatus(error, 403, 404) ? "gone" : undefined,
    );
    // Null: the session has ended.
    if (account === null || watch.payment !== payment) return;
    if (account === "gone" || account?.invoices?.some(({ id, status }) => id === invoiceId && status === "paid")) {
      if (isShown()) app.do.navigation.showDialog(null);
    } else if (Date.now() < endsAt) {
      watch.timer.start(POLL_MS, () => void look());
    }
  }

  watch.timer.start(POLL_MS, () => void look());
}
