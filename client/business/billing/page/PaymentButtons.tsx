import { Button, type ButtonProps } from "../../../look/controls/Button.tsx";
import { BankCardGlyph, DocumentGlyph } from "../../../look/icons/glyphs.ts";
import type { PaymentMethod } from "../../../records/billing.ts";

interface PaymentButtonsProps {
  /** Tells a screen reader what is paid. */
  purpose: string;
  busy: boolean;
  /** The card's button is the one that the page wants pressed. */
  urgent?: boolean;
  onPay(method: PaymentMethod): void;
}

/** Everything can be paid in the same two ways. */
export function PaymentButtons({ purpose, busy, urgent, onPay }: PaymentButtonsProps) {
  const button = (method: PaymentMethod): ButtonProps => ({
    size: "small",
    disabled: busy,
    onClick: () => onPay(method),
  });
  return (
    <div className="buttonRow" role="group" aria-label={purpose}>
      <Button icon={DocumentGlyph} {...button("wire_transfer")}>
        Счет
      </Button>
      <Button icon={BankCardGlyph} variant={urgent ? "primary" : undefined} {...button("robokassa")}>
        Оплатить картой
      </Button>
    </div>
  );
}
