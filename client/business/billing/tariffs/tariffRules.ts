/*
 * Holds the arithmetic and the wording behind the tariff cards, as functions without side effects.
 * tariffChoices splits the plans around the current price, and monthlyPricePerUser is the one
 * measure of price used throughout. Two notions of a lower plan exist side by side: a fixed one by
 * code for the token comparison, and one found by price and limit for the feature intro.
 */
import { plural } from "../../../look/plural.ts";
import type { BillingPeriod, SpaceBilling, TariffPlan } from "../../../records/billing.ts";
import { formatRubles } from "../billingRules.ts";

/**
 * One decimal at most, with a Russian comma: 2.5 becomes 2,5 and 3 stays 3.
 */
const ratio = new Intl.NumberFormat("ru-RU", { maximumFractionDigits: 1 });

/** The tier that a plan is compared with, by their codes. */
const LOWER_TIERS: Record<string, string> = { pro: "basic", "max-automation": "pro" };

/** The dearer and the cheaper plans, in the server's order. One of an equal price is neither. */
export function tariffChoices(account: SpaceBilling | null, plans: readonly TariffPlan[]) {
  if (!account) return { upgrades: [], downgrades: [] };
  const { period } = account;
  // Both sides count the contact centre if the space has it. At 100 plus 50 now, a plan of 120
  // plus 40 gives 160 - 150 = 10 and is an upgrade.
  const difference = (plan: TariffPlan) =>
    monthlyPricePerUser(plan, period.contact_center_enabled) - monthlyPricePerUser(period);
  const others = plans.filter(({ id }) => id !== period.tariff_plan_id);
  return {
    upgrades: others.filter((plan) => difference(plan) > 0),
    downgrades: others.filter((plan) => difference(plan) < 0),
  };
}

/** A period says itself whether it has the contact centre; for a plan it is asked. */
export function monthlyPricePerUser(record: BillingPeriod | TariffPlan, hasContactCenter = false): number {
  // The field exists on a period, so there the second argument is ignored.
  const counts = "contact_center_enabled" in record ? record.contact_center_enabled === true : hasContactCenter;
  return (record.price_per_user_month_kopecks ?? 0) + (counts ? (record.contact_center_price_month_kopecks ?? 0) : 0);
}

export function tariffMonthlyTotalText(plan: TariffPlan, users: number): string {
  // With a minimum of 10 users, a space of 4 pays for 10: at 50000 kopecks each that is 500000.
  return `${formatRubles(Math.max(plan.min_users, users) * monthlyPricePerUser(plan))} в месяц`;
}

export function tariffUserRangeText({ min_users, max_users }: TariffPlan): string {
  // A maximum of 0 means no upper bound.
  return max_users > 0
    ? `${min_users}-${max_users} пользователей`
    : `от ${min_users} ${plural(min_users, ["пользователя", "пользователей", "пользователей"])}`;
}

export function isBasicTariff({ name, code }: TariffPlan): boolean {
  return name.trim().toLowerCase() === "минимальный" || code === "basic";
}

export function lowerTierForTariff(plan: TariffPlan, plans: readonly TariffPlan[]): TariffPlan | undefined {
  const code = LOWER_TIERS[plan.code];
  return code ? plans.find((other) => other.code === code) : undefined;
}

/**
 * A plan qualifies by a lower price or by a smaller token limit. Of those the dearest wins, and
 * the larger limit breaks a tie. Among prices 100, 200 and 300 with rising limits, the plan at 300
 * gets the one at 200.
 */
export function findPreviousTariffTier(plan: TariffPlan, plans: readonly TariffPlan[]): TariffPlan | undefined {
  return plans
    .filter(
      (other) =>
        other.id !== plan.id &&
        (monthlyPricePerUser(other) < monthlyPricePerUser(plan) ||
          other.per_user_token_limit < plan.per_user_token_limit),
    )
    .toSorted(
      (one, other) =>
        monthlyPricePerUser(other) - monthlyPricePerUser(one) || other.per_user_token_limit - one.per_user_token_limit,
    )[0];
}

export function tariffFeatureIntroText(plan: TariffPlan, plans: readonly TariffPlan[]): string {
  const previous = findPreviousTariffTier(plan, plans);
  return previous ? `Все возможности тарифа «${previous.name}», а также:` : "Возможности тарифа:";
}

export function tariffTokenGainLabel(plan: TariffPlan, currentLimit: number, plans: readonly TariffPlan[]): string {
  // `||` rather than `??`, so that a lower tier with a limit of 0 also gives way to the current
  // limit.
  const base = lowerTierForTariff(plan, plans)?.per_user_token_limit || currentLimit;
  // Keeps the division below from a zero base. A limit of 2500000 over 1000000 gives 2.5 times.
  if (!(base > 0)) return "Больше токенов на пользователя";
  const times = plan.per_user_token_limit / base;
  return `В ${ratio.format(times)} ${timesWordRu(times)} больше LLM-токенов для агентов и других задач`;
}

export function timesWordRu(times: number): string {
  return times > 1 && times < 5 ? "раза" : "раз";
}

/**
 * Names the plan that the gain is measured against, by the same lookup as tariffTokenGainLabel.
 * Someone on basic sees pro compared with the current tariff, but max-automation compared with
 * pro.
 */
export function tariffComparisonText(plan: TariffPlan, currentPlanId: string, plans: readonly TariffPlan[]): string {
  const lower = lowerTierForTariff(plan, plans);
  return !lower || lower.id === currentPlanId
    ? "по сравнению с текущим тарифом"
    : `по сравнению с тарифом ${lower.name}`;
}
