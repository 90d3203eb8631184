import type { PlanFields } from "./planFields.ts";
import { STORED_PLANS_KEY } from "./storedPlansKey.ts";

/** What is typed into the planner, its invitee field included. */
export interface TypedPlan extends PlanFields {
  readonly inviteeText: string;
  /** The same for every try, so that no second conference is made. */
  readonly idempotencyKey: string;
}

interface StoredPlans {
  readonly userId: string;
  readonly plans: Readonly<Record<string, Partial<TypedPlan>>>;
}

// A reload would lose a half-written plan, so this tab holds a copy until its person signs out.

export function storedPlan(userId: string, name: string): Partial<TypedPlan> {
  return readPlans(userId)[name] ?? {};
}

/** Merges what has just been typed. Null forgets the plan. */
export function storePlan(userId: string, name: string, change: Partial<TypedPlan> | null): void {
  const held = readPlans(userId);
  const { password: _secret, ...plan } = { ...held[name], ...change };
  const stored: StoredPlans = { userId, plans: { ...held, [name]: change ? plan : {} } };
  try {
    sessionStorage.setItem(STORED_PLANS_KEY, JSON.stringify(stored));
  } catch (error) {
    console.warn("[planner] the plan would not outlive a reload", error);
  }
}

function readPlans(userId: string): StoredPlans["plans"] {
  try {
    const stored = JSON.parse(sessionStorage.getItem(STORED_PLANS_KEY) ?? "null") as StoredPlans | null;
    return stored?.userId === userId ? stored.plans : {};
  } catch {
    return {};
  }
}
