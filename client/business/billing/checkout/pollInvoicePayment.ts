import { hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import { createAccountTimer } from "../../../runtime/accountTimer.ts";
import { defineResource, type AppRuntime } from "../../../runtime/runtime.ts";
import { shownSpaceId } from "../../../spaces/spaceState.ts";
import { reloadSpaceBilling } from "../spaceBilling.ts";
import { cardPayment, type CardPaymentSession } from "./cardPayment.ts";

const POLL_MS = 2500;
const WATCHED_MS = 120_000;

const paymentWatch = defineResource("paymentWatch", "account", (app) => ({
  timer: createAccountTimer(app),
  session: null as CardPaymentSession | null,
}));

/**
 * Reads the account until the invoice is paid or its space is gone, and then closes the payment's window. It goes on for
 * two minutes while that window or the page of the space is open, but not without a session. One invoice is watched at a
 * time.
 */
export function pollInvoicePayment(app: AppRuntime, session: CardPaymentSession): void {
  const { spaceId, invoiceId } = session;
  const watch = app.resource(paymentWatch);
  watch.session = session;
  const endsAt = Date.now() + WATCHED_MS;
  const payment = app.slice(cardPayment);

  async function look() {
    if (shownSpaceId(app) !== spaceId && payment.get().session !== session) return;
    const account = await reloadSpaceBilling(app, spaceId).catch((error: unknown) =>
      hasErrorStatus(error, 403, 404) ? "gone" : undefined,
    );
    // Null: the session has ended.
    if (account === null || watch.session !== session) return;
    if (account === "gone" || account?.invoices?.some(({ id, status }) => id === invoiceId && status === "paid")) {
      if (payment.get().session?.invoiceId === invoiceId) payment.set({ session: null });
    } else if (Date.now() < endsAt) {
      watch.timer.start(POLL_MS, () => void look());
    }
  }

  watch.timer.start(POLL_MS, () => void look());
}
