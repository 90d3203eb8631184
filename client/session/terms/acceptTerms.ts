/*
 * Sends the user's consent to the terms version held in the terms slice, then replaces that policy
 * with the one the server returns. Session and policy are read once, before the request. Its
 * outcome, good or bad, is dropped if `isSameUserSession` no longer matches, while
 * `termsAccepting` blocks a second call and is released on every way out.
 */
import { apiAcceptPolicies } from "../../core/endpoints/policies.ts";
import { hasErrorCode } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isSameUserSession } from "../record/sessionRecordRules.ts";
import { currentSession, sessionState } from "../sessionState.ts";
import { takePolicy, type TermsHandlers } from "./termsHandlers.ts";
import { termsState } from "./termsState.ts";

export function createTermsAcceptance(app: AppRuntime): Pick<TermsHandlers, "acceptTerms"> {
  const terms = app.slice(termsState);
  return {
    async acceptTerms() {
      const session = currentSession(app);
      const { termsPolicy, termsAccepting } = terms.get();
      if (!session || !termsPolicy || termsAccepting) return;
      const isCurrent = () => isSameUserSession(currentSession(app), session);
      terms.set({ termsAccepting: true, termsError: "" });
      try {
        const acceptance = { termsVersion: termsPolicy.terms_version, clientPlatform: "web", appVersion: "web" };
        const policy = await apiAcceptPolicies(session.accessToken, acceptance);
        if (!isCurrent()) return;
        if (app.slice(sessionState).get().signInCompletion?.awaitsTerms) void app.do.session.retrySignInCompletion();
        takePolicy(app, session, policy);
        // Whatever was refused meanwhile asked for just this.
        app.do.status.setErrorText("");
      } catch (error) {
        if (!isCurrent()) return;
        // The reload goes first because it clears `termsError` before its first await. Set
        // afterwards, the message stays visible while the newer terms load.
        if (hasErrorCode(error, "terms_version_outdated")) void app.do.terms.loadTermsPolicy();
        terms.set({ termsError: describeFailure(error, "Не удалось подтвердить условия использования.") });
      } finally {
        terms.set({ termsAccepting: false });
      }
    },
  };
}
