/*
 * Asks how the chosen plan is to be paid for and starts the change with that method. The window
 * keeps no state of its own: `busy` and `error` come from its parent. changeTariffWithPayment does
 * the work and answers only true or false, so the text of a failure arrives through `error`.
 */
import { BankCardGlyph, DocumentGlyph } from "../../../look/icons/glyphs.ts";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import type { PaymentMethod, TariffPlan } from "../../../records/billing.ts";
import { useApp } from "../../../runtime/context.ts";
import type { AccountFacts } from "../spaceBilling.ts";
import { changeTariffWithPayment } from "../purchases.ts";

interface PaymentChoiceProps extends Omit<AccountFacts, "account"> {
  plan: TariffPlan;
  error: string;
  onClose(): void;
  /**
   * Called once the server has accepted the change, which is before any money has arrived.
   */
  onPaid(): void;
}

const WAYS = [
  {
    method: "wire_transfer",
    Icon: DocumentGlyph,
    title: "Счет",
    text: "Сформируем и скачаем счет. После оплаты тариф включится автоматически при подтверждении платежа.",
  },
  {
    method: "robokassa",
    Icon: BankCardGlyph,
    title: "Оплатить картой",
    text: "Откроем форму оплаты картой. Тариф включится после успешного платежа.",
  },
] as const;

export function PaymentChoice({ spaceId, busy, plan, error, onClose, onPaid }: PaymentChoiceProps) {
  const app = useApp();
  const pay = async (method: PaymentMethod) => {
    // By the time this is true, the invoice download or the card window has been started. False
    // leaves this window open, so that another way can be tried.
    if (await changeTariffWithPayment(app, spaceId, plan.id, method)) onPaid();
  };
  // The buttons are marked with aria-disabled, which keeps keyboard focus on the pressed one while
  // the request runs. That attribute does not stop clicks, so the handler checks `busy` itself.
  return (
    <Dialog title="Оплата смены тарифа" closeLabel="Закрыть" onClose={onClose}>
      <p>Тариф «{plan.name}» включится только после оплаты.</p>
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="paymentChoice">
        {WAYS.map(({ method, Icon, title, text }) => (
          <button
            key={method}
            type="button"
            className="recordMain"
            aria-disabled={busy || undefined}
            onClick={() => busy || void pay(method)}
          >
            <span className="listRowIcon">
              <Icon />
            </span>
            <span className="recordText">
              <strong>{title}</strong>
              <small>{text}</small>
            </span>
          </button>
        ))}
      </div>
    </Dialog>
  );
}
