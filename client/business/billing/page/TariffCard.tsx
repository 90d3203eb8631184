/*
 * Shows the tariff in force, its users and its token use, along with any change that is on its
 * way. A change can take two forms: an upgrade that waits for its invoice to be paid, or a switch
 * already scheduled for the end of the period. The first can be paid from here through
 * changeTariffWithPayment, the second is only told.
 */
import { Button } from "../../../look/controls/Button.tsx";
import { plural } from "../../../look/plural.ts";
import { useApp } from "../../../runtime/context.ts";
import { formatShortDateRu, pendingTariffUpgradeInvoice, USERS } from "../billingRules.ts";
import { changeTariffWithPayment } from "../purchases.ts";
import type { AccountFacts } from "../spaceBilling.ts";
import { PaymentButtons } from "./PaymentButtons.tsx";
import { TokenMeter } from "./TokenMeter.tsx";

/** `onChange` is missing when there is no other tariff. */
export function TariffCard({
  spaceId,
  account,
  busy,
  onChange,
}: AccountFacts & { onChange: (() => void) | undefined }) {
  const app = useApp();
  const { period, usage, profile } = account;
  const pending = pendingTariffUpgradeInvoice(account);
  // The buttons need the target plan, so a pending invoice without one is mentioned but cannot be
  // paid from this card.
  const pendingPlanId = pending?.target_tariff_plan_id;
  // A limit of zero or less is treated as no limit. Two users of ten read "2 / 10", and without a
  // limit just "2".
  const users =
    period.max_users > 0 ? `${period.billable_user_count} / ${period.max_users}` : period.billable_user_count;
  // The word must agree with the number right before it: the limit in "2 / 10", or the user count
  // when it stands alone.
  const usersWord = plural(period.max_users > 0 ? period.max_users : period.billable_user_count, USERS);
  // Without a tariff name this is falsy, and the card falls back to a general sentence if the
  // profile holds a pending plan.
  const scheduled =
    usage.pending_tariff_name &&
    `Запланирована смена тарифа на «${usage.pending_tariff_name}» с ${formatShortDateRu(period.ends_at)}`;
  return (
    <section className="canvas billingCard billingCard-tariff">
      <div>
        <h3>
          {period.tariff_name} <span>· {period.tariff_kind === "trial" ? "пробный период" : "тариф"}</span>
        </h3>
        {usage.billing_status === "suspended" && (
          <p className="billingAlarm">Пространство приостановлено до оплаты текущего баланса</p>
        )}
        {pending && (
          <p>
            Сейчас действует этот тариф. После оплаты счета {pending.number} пространство перейдет на тариф
            {pending.tariff_name && ` «${pending.tariff_name}»`}.
          </p>
        )}
        <p>
          До {formatShortDateRu(period.ends_at)} · {users} {usersWord}
          {(period.discount_percent ?? 0) > 0 && ` · скидка ${period.discount_percent}%`}
        </p>
        {scheduled ? <p>{scheduled}</p> : profile?.pending_tariff_plan_id && <p>Запланирована смена тарифа</p>}
        <div className="buttonRow">
          {onChange && (
            <Button size="small" disabled={busy} onClick={onChange}>
              Сменить тариф
            </Button>
          )}
          {pendingPlanId && (
            <PaymentButtons
              purpose="Оплата смены тарифа"
              busy={busy}
              onPay={(method) => void changeTariffWithPayment(app, spaceId, pendingPlanId, method)}
            />
          )}
        </div>
      </div>
      <TokenMeter account={account} />
    </section>
  );
}
