/*
 * Shows what can be added to a space for money: members held back until payment, and the contact
 * centre. Both rows share one card and take their state from the account. The members' row
 * vanishes when nothing is owed for them, while the contact centre's row stays and only changes
 * its text and buttons.
 */
import { participantsCountLabel } from "../../../conversations/display/conversationTexts.ts";
import { apiCreateMemberAddCheckout, apiCreateMemberAddWireInvoice } from "../../../core/endpoints/billing.ts";
import { RecordRow, StatusPill } from "../../../look/administration/RecordRow.tsx";
import { HeadsetGlyph, PersonAddGlyph } from "../../../look/icons/glyphs.ts";
import { useApp } from "../../../runtime/context.ts";
import { contactCenterPriceText, formatRubles, pendingContactCenterInvoice } from "../billingRules.ts";
import { buyContactCenterOption, buyInvoice } from "../purchases.ts";
import type { AccountFacts } from "../spaceBilling.ts";
import { PaymentButtons } from "./PaymentButtons.tsx";

/** People who wait for their payment, and the contact centre. */
export function OptionRows(facts: AccountFacts & { awaitsMembers: boolean }) {
  return (
    <div className="card recordCard">
      <ul>
        <WaitingMembersRow {...facts} />
        <ContactCenterRow {...facts} />
      </ul>
    </div>
  );
}

/**
 * The price decides whether the row exists; awaitsMembers only stresses it, when the person was
 * sent here because of these members.
 */
function WaitingMembersRow({ spaceId, account, busy, awaitsMembers }: AccountFacts & { awaitsMembers: boolean }) {
  const app = useApp();
  const { pending_member_add_kopecks: price = 0, pending_member_add_user_count: count = 0 } = account.usage;
  if (price <= 0) return null;
  // False is turned into undefined so that the attribute is left out instead of being written as
  // "false".
  return (
    <RecordRow
      aria-current={awaitsMembers || undefined}
      picture={
        <span className="listRowIcon">
          <PersonAddGlyph />
        </span>
      }
      title="Добавление участников после оплаты"
      lines={
        <>
          <small>
            {participantsCountLabel(count)} · к оплате <b>{formatRubles(price)}</b>
          </small>
          <small>Пока платеж не пройдет, состав пространства не изменится.</small>
        </>
      }
    >
      <div className="recordActions">
        <PaymentButtons
          purpose="Оплата новых участников"
          busy={busy}
          urgent={awaitsMembers}
          onPay={(method) =>
            void buyInvoice(app, spaceId, method, (token) =>
              (method === "wire_transfer" ? apiCreateMemberAddWireInvoice : apiCreateMemberAddCheckout)(token, spaceId),
            )
          }
        />
      </div>
    </RecordRow>
  );
}

function ContactCenterRow({ spaceId, account, busy }: AccountFacts) {
  const app = useApp();
  const { period, tariff } = account;
  // This is the price on offer in the tariff. Once the option is on, the price kept in the period
  // is shown instead, and the two may differ.
  const price = tariff?.contact_center_price_month_kopecks;
  const pending = pendingContactCenterInvoice(account);
  // A price of zero still counts as an offer; only a missing one means that the tariff has no
  // contact centre.
  const isOffered = typeof price === "number";

  // The order matters: an enabled option wins over a pending invoice, and a pending invoice over
  // the plain price. With the option off and an invoice pending, the text names that invoice and
  // its total.
  function state() {
    if (period.contact_center_enabled) {
      return (
        <>
          <StatusPill state="active" bare>
            Включен
          </StatusPill>{" "}
          · {contactCenterPriceText(period.contact_center_price_month_kopecks)}
        </>
      );
    }
    if (pending) return `Включится после оплаты счета ${pending.number} · ${formatRubles(pending.total_kopecks)}`;
    return isOffered ? contactCenterPriceText(price) : "Недоступен на текущем тарифе";
  }

  // A pending invoice does not hide the buttons; only an enabled option or a missing price does.
  return (
    <RecordRow
      picture={
        <span className="listRowIcon">
          <HeadsetGlyph />
        </span>
      }
      title="Контакт-центр"
      lines={<small>{state()}</small>}
    >
      {!period.contact_center_enabled && isOffered && (
        <div className="recordActions">
          <PaymentButtons
            purpose="Оплата контакт-центра"
            busy={busy}
            onPay={(method) => void buyContactCenterOption(app, spaceId, method)}
          />
        </div>
      )}
    </RecordRow>
  );
}
