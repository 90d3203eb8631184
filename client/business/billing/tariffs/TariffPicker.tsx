/*
 * Shows the current tariff and lets a manager move to another one, by two separate paths. An
 * upgrade is first remembered in `chosen`, which opens PaymentChoice over this window, and the
 * request starts there. A downgrade needs no payment and is scheduled straight from its row.
 * Either path closes the whole picker when it succeeds; a failure leaves it open with the text in
 * `error`.
 */
import { useState } from "react";
import { RecordRow } from "../../../look/administration/RecordRow.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { ChevronDownGlyph, PeopleGlyph } from "../../../look/icons/glyphs.ts";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { countOf } from "../../../look/plural.ts";
import type { TariffPlan } from "../../../records/billing.ts";
import { useApp } from "../../../runtime/context.ts";
import { formatRubles, formatShortDateRu, pendingTariffUpgradeInvoice, USERS } from "../billingRules.ts";
import { FailureBanner } from "../page/FailureBanner.tsx";
import { TokenMeter } from "../page/TokenMeter.tsx";
import { scheduleTariffDowngrade } from "../purchases.ts";
import { type AccountFacts, forgetBillingError } from "../spaceBilling.ts";
import { PaymentChoice } from "./PaymentChoice.tsx";
import { TariffOffer } from "./TariffOffer.tsx";
import { tariffUserRangeText } from "./tariffRules.ts";
import "./tariffs.css";

interface TariffPickerProps extends AccountFacts {
  /**
   * Passed on to the cards for their comparisons; what is offered comes from the two lists below.
   */
  tariffs: readonly TariffPlan[];
  upgrades: readonly TariffPlan[];
  downgrades: readonly TariffPlan[];
  /** The page's error line lies behind the window. */
  error: string;
  onClose(): void;
}

/**
 * The rest, `facts`, holds the space, its account and the busy flag, and is spread into both child
 * windows' props as it is.
 */
export function TariffPicker({ tariffs, upgrades, downgrades, error, onClose, ...facts }: TariffPickerProps) {
  const app = useApp();
  const { period } = facts.account;
  // The plan being paid for, or null while no payment window is open. It also decides where
  // `error` appears: here when null, otherwise in PaymentChoice, so that one failure is not shown
  // twice.
  const [chosen, setChosen] = useState<TariffPlan | null>(null);
  // Undefined when no upgrade awaits payment, and then the sentence about it is left out.
  const pending = pendingTariffUpgradeInvoice(facts.account);
  return (
    <Dialog title="Тарифные планы" label="Выбор тарифа" closeLabel="Закрыть" className="tariffPicker" onClose={onClose}>
      <p>
        Сейчас {period.tariff_name}: {formatRubles(period.price_per_user_month_kopecks)} за пользователя в месяц.
        {pending &&
          ` Переход на тариф${pending.tariff_name ? ` «${pending.tariff_name}»` : ""} произойдет после оплаты счета ${pending.number}.`}
      </p>
      {error && !chosen && <FailureBanner text={error} />}
      <div className="tariffSummary" role="group" aria-label="Параметры текущего пространства">
        <strong>
          <PeopleGlyph />
          {countOf(period.billable_user_count, USERS)}
        </strong>
        <TokenMeter account={facts.account} />
      </div>
      {upgrades.length > 0 && (
        <div className="tariffCards">
          {upgrades.map((plan) => (
            <TariffOffer
              key={plan.id}
              plan={plan}
              period={period}
              tariffs={tariffs}
              busy={facts.busy}
              onChoose={() => {
                // A failed downgrade leaves its text in the shared slice. It is cleared first, so
                // that the payment window does not open with a failure that is not its own.
                forgetBillingError(app);
                setChosen(plan);
              }}
            />
          ))}
        </div>
      )}
      {downgrades.length > 0 && <Downgrades {...facts} plans={downgrades} onClose={onClose} />}
      {chosen && (
        <PaymentChoice {...facts} plan={chosen} error={error} onClose={() => setChosen(null)} onPaid={onClose} />
      )}
    </Dialog>
  );
}

/**
 * Scheduling calls the tariff change without a payment method, so no invoice is handed over. The
 * promise gives false for a failure as well as for a press that was ignored, and the picker then
 * stays open for the person to read the error or try again. `busy` disables the button of each
 * row, because only one billing change may run at a time.
 */
function Downgrades({
  plans,
  spaceId,
  account,
  busy,
  onClose,
}: AccountFacts & { plans: readonly TariffPlan[]; onClose(): void }) {
  const app = useApp();
  // The date ends in an abbreviation, and so with the dot of its sentence.
  const endsAt = formatShortDateRu(account.period.ends_at).replace(/\.$/, "");
  return (
    <details className="tariffLower">
      <summary>
        <ChevronDownGlyph size="small" />
        Понизить тариф
        <small>Смена произойдет после окончания текущего периода</small>
      </summary>
      <p>
        Понижение тарифа вступит в силу после окончания периода {endsAt}. До этой даты останутся текущий тариф и лимиты.
      </p>
      <ul>
        {plans.map((plan) => (
          <RecordRow
            key={plan.id}
            title={plan.name}
            lines={
              <small>
                {tariffUserRangeText(plan)} · <b>{formatRubles(plan.price_per_user_month_kopecks)}</b> за пользователя в
                месяц
              </small>
            }
          >
            <div className="recordActions">
              <Button
                size="small"
                aria-label={`Запланировать тариф «${plan.name}»`}
                disabled={busy}
                onClick={() => void scheduleTariffDowngrade(app, spaceId, plan.id).then((done) => done && onClose())}
              >
                Запланировать
              </Button>
            </div>
          </RecordRow>
        ))}
      </ul>
    </details>
  );
}
