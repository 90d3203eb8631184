/*
 * Lists the account's invoices, with buttons to download or pay the ones still open, and tells how
 * many individual user limits the space has. The list is trimmed first, then each invoice becomes
 * a row that works out its own icon, status colour and actions. Both actions are passed on to the
 * purchases module, so nothing is stored here.
 */
import { RecordRow, StatusPill } from "../../../look/administration/RecordRow.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { BankCardGlyph, DocumentGlyph } from "../../../look/icons/glyphs.ts";
import { countOf } from "../../../look/plural.ts";
import type { BillingInvoice } from "../../../records/billing.ts";
import { useApp } from "../../../runtime/context.ts";
import { formatRubles, invoiceKindLabel, invoiceStatusLabel, isUnpaid, paymentMethodLabel } from "../billingRules.ts";
import { downloadInvoice, openCardCheckout } from "../purchases.ts";
import type { AccountFacts } from "../spaceBilling.ts";

const SHOWN_INVOICES = 10;

export function InvoiceList({ spaceId, account }: AccountFacts) {
  // Either list may be absent from the account; an empty one stands in, and its card is then left
  // out.
  const { invoices = [], user_limits: limits = [] } = account;
  // Cancelled tariff upgrades are dropped before the cut, so they take no places. Of 13 invoices
  // with 3 such upgrades all 10 others are shown; cutting first could leave only 7. The order is
  // the account's own.
  const shown = invoices
    .filter(({ kind, status }) => kind !== "tariff_upgrade" || status !== "cancelled")
    .slice(0, SHOWN_INVOICES);
  return (
    <>
      {shown.length > 0 && (
        <div className="card recordCard">
          <ul aria-label="Счета">
            {shown.map((invoice) => (
              <InvoiceRow key={invoice.id} spaceId={spaceId} invoice={invoice} />
            ))}
          </ul>
        </div>
      )}
      {limits.length > 0 && (
        <section className="card billingLimits">
          <h3>Лимиты пользователей</h3>
          <p>
            {countOf(limits.length, [
              "индивидуальное ограничение",
              "индивидуальных ограничения",
              "индивидуальных ограничений",
            ])}{" "}
            пространства
          </p>
        </section>
      )}
    </>
  );
}

function InvoiceRow({ spaceId, invoice }: { spaceId: string; invoice: BillingInvoice }) {
  const app = useApp();
  const { number, kind, status, payment_method: method, total_kopecks: total } = invoice;
  // An invoice with any other method, or with none yet, gets the document icon.
  const byCard = method === "robokassa";
  const Icon = byCard ? BankCardGlyph : DocumentGlyph;
  // Paid is active, unpaid is waiting, and any other status has no colour. Actions need an unpaid
  // invoice: a wire transfer can be downloaded, and a checkout address allows payment by card. An
  // invoice with both gets both buttons.
  return (
    <RecordRow
      picture={
        <span className="listRowIcon">
          <Icon />
        </span>
      }
      title={number}
      lines={
        <small>
          {invoiceKindLabel(kind)} ·{" "}
          <StatusPill state={status === "paid" ? "active" : isUnpaid(invoice) ? "waiting" : undefined} bare>
            {invoiceStatusLabel(status)}
          </StatusPill>{" "}
          · {method && `${paymentMethodLabel(method)} · `}
          <b>{formatRubles(total)}</b>
        </small>
      }
    >
      {isUnpaid(invoice) && (method === "wire_transfer" || invoice.checkout_url) && (
        <div className="recordActions">
          {method === "wire_transfer" && (
            <Button
              size="small"
              aria-label={`Скачать счет ${number}`}
              onClick={() => downloadInvoice(app, spaceId, invoice)}
            >
              Скачать
            </Button>
          )}
          {invoice.checkout_url && (
            <Button
              size="small"
              aria-label={`Оплатить картой счет ${number}`}
              onClick={() => openCardCheckout(app, spaceId, invoice)}
            >
              Оплатить картой
            </Button>
          )}
        </div>
      )}
    </RecordRow>
  );
}
