import { apiGetSpaceBilling } from "../../core/endpoints/billing.ts";
import type { SpaceBilling } from "../../records/billing.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";

/** What every part of a loaded account is told. */
export interface AccountFacts {
  readonly spaceId: string;
  readonly account: SpaceBilling;
  readonly busy: boolean;
}

/** The account of the space whose billing or contact centre is shown. */
export const spaceBilling = defineSlice("spaceBilling", "account", () => ({
  spaceId: "",
  isShown: false,
  account: null as SpaceBilling | null,
  /** Of the latest purchase, for the user. */
  error: "",
  /** Why the latest visit could not read the account. What was shown before stays. */
  readError: "",
}));

/** Counts what was bought or changed: a reading that began before the latest may be older than it. */
const billingChanges = defineResource("billingChanges", "account", () => ({ count: 0 }));

export function heldAccount(app: AppRuntime, spaceId: string): SpaceBilling | null {
  const held = app.slice(spaceBilling).get();
  return held.spaceId === spaceId ? held.account : null;
}

/** For a window that opens: an earlier failure is no news of it. */
export function forgetBillingError(app: AppRuntime): void {
  app.slice(spaceBilling).set({ error: "" });
}

/** For the answer to a change, and before the reading that follows one. */
export function noteBillingChange(app: AppRuntime, spaceId: string, account?: SpaceBilling): void {
  app.resource(billingChanges).count++;
  if (account && app.slice(spaceBilling).get().spaceId === spaceId) app.slice(spaceBilling).set({ account });
}

/** Rejects when it cannot be read; the account that is shown then stays. */
export async function reloadSpaceBilling(app: AppRuntime, spaceId: string): Promise<SpaceBilling | null> {
  const login = currentLogin(app);
  if (!login) return null;
  const changes = app.resource(billingChanges);
  const { count } = changes;
  const account = await apiGetSpaceBilling(login.accessToken, spaceId);
  if (!login.isCurrent()) return null;
  if (changes.count !== count) return reloadSpaceBilling(app, spaceId);
  if (app.slice(spaceBilling).get().spaceId === spaceId) app.slice(spaceBilling).set({ account, readError: "" });
  return account;
}
