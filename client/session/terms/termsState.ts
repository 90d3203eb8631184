import { readOfflineCache } from "../../core/storage/offlineCache.ts";
import type { TermsPolicy } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { isSignedIn } from "../sessionState.ts";

/** Part of the account, so a policy is never taken for another user's. */
export const termsState = defineSlice("terms", "account", () => ({
  termsPolicy: null as TermsPolicy | null,
  termsPolicyLoading: false,
  termsAccepting: false,
  termsError: "",
  termsRetryWhileOffline: false,
}));

/** What holds while the server cannot be asked: the terms in hand, else those accepted in an earlier run. */
export function termsWithoutServer(app: AppRuntime, userId: string): TermsPolicy | null {
  return app.slice(termsState).get().termsPolicy ?? readOfflineCache(userId).policy ?? null;
}

/** A silent server takes long to fail, and the gate must not stand before someone who accepted long ago. */
export function passTermsOffline(app: AppRuntime, userId: string): void {
  app.slice(termsState).set({ termsPolicy: termsWithoutServer(app, userId), termsRetryWhileOffline: true });
}

export function areTermsAccepted(app: AppRuntime): boolean {
  return app.slice(termsState).get().termsPolicy?.terms_accepted === true;
}

/** Past all the gates: signed in, with the terms accepted. */
export function isAdmitted(app: AppRuntime): boolean {
  return isSignedIn(app) && areTermsAccepted(app);
}
