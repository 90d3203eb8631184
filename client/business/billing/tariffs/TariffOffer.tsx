/*
 * Draws the card of one plan that the space could move to: its price, the total for this space,
 * and what it adds. The figures and phrases come from tariffRules, which is given the current
 * period and the full list of plans to compare with. The card changes nothing itself; its button
 * only calls `onChoose`.
 */
import { Button } from "../../../look/controls/Button.tsx";
import { CheckGlyph, SparkleGlyph, VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import type { BillingPeriod, TariffPlan } from "../../../records/billing.ts";
import { contactCenterPriceText, formatRubles } from "../billingRules.ts";
import {
  isBasicTariff,
  tariffComparisonText,
  tariffFeatureIntroText,
  tariffMonthlyTotalText,
  tariffTokenGainLabel,
  tariffUserRangeText,
} from "./tariffRules.ts";

interface TariffOfferProps {
  plan: TariffPlan;
  period: BillingPeriod;
  /**
   * All plans, not only those on offer: the texts look up a lower tier here, and it may be the
   * current plan or a cheaper one.
   */
  tariffs: readonly TariffPlan[];
  busy: boolean;
  onChoose(): void;
}

export function TariffOffer({ plan, period, tariffs, busy, onChoose }: TariffOfferProps) {
  const contactCenterPrice = plan.contact_center_price_month_kopecks;
  // A condition that fails leaves a value that is not a string, and the filter drops it. The price
  // is tested by type, so a contact centre at 0 is still listed, while one without a price is not.
  // With only the summary quota set and no price, the list is the agents and the meeting minutes.
  // The texts serve as React keys below, so they must differ from one another.
  const included = [
    "AI-агенты",
    plan.consume_conference_summary_quota && "Протоколы встреч",
    plan.consume_non_agent_task_quota && "Служебные AI-задачи",
    typeof contactCenterPrice === "number" && `Контакт-центр · ${contactCenterPriceText(contactCenterPrice)}`,
  ].filter((item) => typeof item === "string");
  // The total is reckoned for at least the plan's minimum of users, so in a small space it can
  // exceed the price times the people present.
  return (
    <section className="tariffCard" aria-label={plan.name}>
      <header className="canvas">
        <h3>{plan.name}</h3>
        <p>{tariffUserRangeText(plan)}</p>
        <p className="tariffPrice">
          <b>{formatRubles(plan.price_per_user_month_kopecks)}</b> за пользователя в месяц
        </p>
      </header>
      <p className="tariffTotal">
        Для этого пространства
        <b>{tariffMonthlyTotalText(plan, period.billable_user_count)}</b>
      </p>
      <p className="tariffIntro">{tariffFeatureIntroText(plan, tariffs)}</p>
      <ul className="tariffFeatures">
        <li>
          <SparkleGlyph size="small" />
          <b>{tariffTokenGainLabel(plan, period.per_user_token_limit, tariffs)}</b>
          <small>{tariffComparisonText(plan, period.tariff_plan_id, tariffs)}</small>
        </li>
        {isBasicTariff(plan) && (
          <li>
            <VideoCameraGlyph size="small" />
            <b>Транскрибация и суммаризация встреч</b>
            <small>записи встреч можно превратить в текст и краткое резюме</small>
          </li>
        )}
        {included.map((item) => (
          <li key={item}>
            <CheckGlyph size="small" />
            {item}
          </li>
        ))}
      </ul>
      <Button size="large" disabled={busy} aria-label={`Перейти на тариф «${plan.name}»`} onClick={onChoose}>
        Перейти на тариф
      </Button>
    </section>
  );
}
