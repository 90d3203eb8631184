/*
 * Shows two money cards for a space, the current balance and the next payment, each with payment
 * buttons when there is something to pay. The figures come ready in the account's usage, and this
 * component keeps no state. A press goes through buyInvoice, which is handed a callback that calls
 * the endpoint fitting the chosen method.
 */
import {
  apiCreateCheckout,
  apiCreateNextPeriodCheckout,
  apiCreateNextPeriodWireInvoice,
  apiCreateWireInvoice,
} from "../../../core/endpoints/billing.ts";
import { classNames } from "../../../look/classNames.ts";
import type { PaymentMethod } from "../../../records/billing.ts";
import { useApp } from "../../../runtime/context.ts";
import { billingBalanceHint, formatRubles, formatShortDateRu, formatSignedRubles } from "../billingRules.ts";
import { buyInvoice } from "../purchases.ts";
import type { AccountFacts } from "../spaceBilling.ts";
import { PaymentButtons } from "./PaymentButtons.tsx";

export function BalanceFigures({ spaceId, account, busy }: AccountFacts) {
  const app = useApp();
  const { period, usage } = account;
  // A missing balance counts as zero, so as no debt. At -1 kopeck the figure already turns to the
  // danger style and the payment buttons appear.
  const isInDebt = (usage.current_balance_kopecks ?? 0) < 0;

  // The promise is dropped on purpose: buyInvoice answers false and leaves the error in the
  // billing slice.
  const payBalance = (method: PaymentMethod) =>
    void buyInvoice(app, spaceId, method, (token) =>
      (method === "wire_transfer" ? apiCreateWireInvoice : apiCreateCheckout)(token, spaceId),
    );
  const payNextPeriod = (method: PaymentMethod) =>
    void buyInvoice(app, spaceId, method, (token) =>
      (method === "wire_transfer" ? apiCreateNextPeriodWireInvoice : apiCreateNextPeriodCheckout)(token, spaceId),
    );

  // The date falls back to the period's end when it is missing or empty.
  return (
    <dl className="keyFigures billingFigures">
      <div className="card keyFigure">
        <dt>Текущий баланс</dt>
        <dd className={classNames("keyValue", isInDebt && "keyValue-danger")}>
          {formatSignedRubles(usage.current_balance_kopecks)}
        </dd>
        <dd>{billingBalanceHint(account)}</dd>
        {isInDebt && (
          <dd>
            <PaymentButtons purpose="Оплата текущего баланса" busy={busy} urgent onPay={payBalance} />
          </dd>
        )}
      </div>
      <div className="card keyFigure">
        <dt>Следующий платеж</dt>
        <dd className="keyValue">
          <span>{formatShortDateRu(usage.next_payment_at || period.ends_at)} ·</span>{" "}
          {formatRubles(usage.next_payment_kopecks)}
        </dd>
        {(usage.next_payment_kopecks ?? 0) > 0 && (
          <dd>
            <PaymentButtons purpose="Оплата следующего периода" busy={busy} onPay={payNextPeriod} />
          </dd>
        )}
      </div>
    </dl>
  );
}
