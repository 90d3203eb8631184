/*
 * Keeps the price list and works out a month's bill from it. A plan is looked up by its id, and
 * its price then follows from the number of users and from whether the contact center is switched
 * on.
 */
import type { TariffPlan } from "../../../../client/records/billing.ts";

/** Prices are a month's, in kopecks. */
export const TARIFFS: readonly TariffPlan[] = [
  {
    id: "start",
    code: "start",
    name: "Стартовый",
    min_users: 1,
    max_users: 5,
    price_per_user_month_kopecks: 150_00,
    contact_center_price_month_kopecks: null,
    per_user_token_limit: 100_000,
  },
  {
    id: "minimal",
    code: "basic",
    name: "Минимальный",
    min_users: 1,
    max_users: 50,
    price_per_user_month_kopecks: 290_00,
    contact_center_price_month_kopecks: 4900_00,
    per_user_token_limit: 500_000,
  },
  {
    id: "professional",
    code: "pro",
    name: "Профессиональный",
    min_users: 10,
    max_users: 300,
    price_per_user_month_kopecks: 590_00,
    contact_center_price_month_kopecks: 4900_00,
    per_user_token_limit: 1_500_000,
    consume_conference_summary_quota: true,
  },
  {
    id: "automation",
    code: "max-automation",
    name: "Максимальная автоматизация",
    min_users: 1,
    max_users: 0,
    price_per_user_month_kopecks: 1190_00,
    contact_center_price_month_kopecks: 4900_00,
    per_user_token_limit: 7_500_000,
    consume_conference_summary_quota: true,
    consume_non_agent_task_quota: true,
  },
];

export const TOKEN_PRICE_PER_MILLION = 90_00;

/**
 * Returns a plan or throws, so callers need no check for a missing one; an undefined id throws
 * too. Only `id` is compared, not `code`: "professional" is found, "pro" is not.
 */
export function tariffById(id: string | undefined): TariffPlan {
  const plan = TARIFFS.find((tariff) => tariff.id === id);
  if (!plan) throw new Error(`There is no tariff ${id}`);
  return plan;
}

/**
 * Fewer users than the plan's minimum are billed as that minimum. Four users on "professional"
 * with the contact center cost 10 * 59000 + 490000 = 1080000 kopecks. A plan whose contact center
 * price is null adds 0 for it.
 */
export function monthlyPrice(plan: TariffPlan, users: number, hasContactCenter: boolean): number {
  const option = hasContactCenter ? (plan.contact_center_price_month_kopecks ?? 0) : 0;
  return Math.max(plan.min_users, users) * plan.price_per_user_month_kopecks + option;
}
