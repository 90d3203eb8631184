import { Button } from "../../look/controls/Button.tsx";
import { HeadsetGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { SpaceBilling } from "../../records/billing.ts";
import { contactCenterPriceText, formatRubles, pendingContactCenterInvoice } from "../billing/billingRules.ts";
import type { SpaceBillingView } from "../billing/useSpaceBilling.ts";

/** Stands in for the contact centre of a space that has not bought it. */
export function ContactCentreOffer({ billing, busy }: { billing: SpaceBillingView; busy: boolean }) {
  const { account, error, buyContactCenterOption } = billing;
  const price = account?.tariff?.contact_center_price_month_kopecks;
  const isOffered = price !== undefined && price !== null;
  return (
    <>
      {error && <Banner variant="danger">{error}</Banner>}
      <EmptyState
        className="card"
        icon={HeadsetGlyph}
        title="Контакт-центр недоступен"
        text="Контакт-центр: прием обращений из MAX, Telegram, чата на сайте, звонков. Включите соответствующую опцию в тарифном плане для использования"
      >
        {account && <p className="centrePrice">{priceText(account, isOffered ? price : null)}</p>}
        {isOffered && (
          <div className="buttonRow">
            <Button disabled={busy} onClick={() => buyContactCenterOption("wire_transfer")}>
              Счет
            </Button>
            <Button variant="primary" disabled={busy} onClick={() => buyContactCenterOption("robokassa")}>
              Оплатить картой
            </Button>
          </div>
        )}
      </EmptyState>
    </>
  );
}

function priceText(account: SpaceBilling, price: number | null): string {
  const invoice = pendingContactCenterInvoice(account);
  if (!invoice) return contactCenterPriceText(price);
  return `Опция включится после оплаты счета ${invoice.number} на сумму ${formatRubles(invoice.total_kopecks)}.`;
}
