/*
 * Loads the terms policy for the signed-in account, records its acceptance and decides when to
 * load it again. The handlers write their outcome to the terms slice, and a fresh policy also goes
 * to the offline cache under the user's id. Three effects drive loading: a change of session key,
 * a wait after a retryable failure, and a server refusal that demands acceptance. Answers can
 * arrive late, so each is checked against the current session, and loads also against a shared
 * counter, before it may change anything.
 */
import { writeOfflineCache } from "../../core/storage/offlineCache.ts";
import { apiAcceptPolicies, apiGetCurrentPolicies } from "../../core/endpoints/policies.ts";
import { hasErrorCode, isRetryableError } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { onServerReturn } from "../../core/requests/serverReturn.ts";
import { onTermsAcceptanceRequired } from "../../core/requests/termsEvent.ts";
import type { AuthSession, TermsPolicy } from "../../records/session.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isSameUserSession } from "../record/sessionRecordRules.ts";
import { currentSession, currentSessionKey, sessionState } from "../sessionState.ts";
import { termsState, termsWithoutServer } from "./termsState.ts";

export interface TermsHandlers {
  loadTermsPolicy(): Promise<void>;
  acceptTerms(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    terms: TermsHandlers;
  }
}

const RETRY_MS = 15_000;

export function createTermsHandlers(app: AppRuntime): TermsHandlers {
  const terms = app.slice(termsState);
  // Numbers the loads so that only the newest may write its answer. If load 1 is still waiting
  // when load 2 starts, the counter stands at 2 and the answer to load 1 is ignored, whichever
  // comes back first.
  let termsRequestGeneration = 0;

  function takePolicy(session: AuthSession, policy: TermsPolicy) {
    writeOfflineCache(session.user.id, { policy });
    terms.set({ termsPolicy: policy, termsPolicyLoading: false, termsRetryWhileOffline: false });
  }

  function takeLoadFailure({ user }: AuthSession, error: unknown) {
    const retryable = isRetryableError(error);
    // A final refusal also drops the cached policy, otherwise a later run without the server would
    // still take it from there through `termsWithoutServer`. A retryable failure leaves the cache
    // as it is.
    if (!retryable) writeOfflineCache(user.id, { policy: undefined });
    // Losing the network must not bring the gate down on someone who is in the middle of their work.
    const known = retryable ? termsWithoutServer(app, user.id) : null;
    terms.set({
      termsPolicy: known,
      termsPolicyLoading: false,
      termsRetryWhileOffline: retryable,
      termsError: known ? "" : describeFailure(error, "Не удалось загрузить условия использования."),
    });
  }

  async function loadTermsPolicy() {
    const generation = ++termsRequestGeneration;
    const session = currentSession(app);
    // Signed out, the whole slice returns to its initial values. The counter has already moved on
    // by then, so a load still under way cannot fill it again.
    if (!session) return terms.set(termsState.initial());
    const isLatest = () => generation === termsRequestGeneration && isSameUserSession(currentSession(app), session);
    terms.set({ termsPolicyLoading: true, termsError: "" });
    try {
      const policy = await apiGetCurrentPolicies(session.accessToken);
      if (isLatest()) takePolicy(session, policy);
    } catch (error) {
      if (isLatest()) takeLoadFailure(session, error);
    }
  }

  async function acceptTerms() {
    const session = currentSession(app);
    const { termsPolicy, termsAccepting } = terms.get();
    if (!session || !termsPolicy || termsAccepting) return;
    const isCurrent = () => isSameUserSession(currentSession(app), session);
    terms.set({ termsAccepting: true, termsError: "" });
    try {
      const acceptance = { termsVersion: termsPolicy.terms_version, clientPlatform: "web", appVersion: "web" };
      const policy = await apiAcceptPolicies(session.accessToken, acceptance);
      if (!isCurrent()) return;
      // A load that began before the acceptance would bring the gate back.
      termsRequestGeneration++;
      if (app.slice(sessionState).get().signInCompletion?.awaitsTerms) void app.do.session.retrySignInCompletion();
      takePolicy(session, policy);
      // Whatever was refused meanwhile asked for just this.
      app.do.status.setErrorText("");
    } catch (error) {
      if (!isCurrent()) return;
      // Called before the error is set, since the load empties `termsError` synchronously. A
      // successful load leaves the message in place, and a failed one may replace it.
      if (hasErrorCode(error, "terms_version_outdated")) void loadTermsPolicy();
      terms.set({ termsError: describeFailure(error, "Не удалось подтвердить условия использования.") });
    } finally {
      terms.set({ termsAccepting: false });
    }
  }

  return { loadTermsPolicy, acceptTerms };
}

export const termsEffects: readonly Effect[] = [
  {
    id: "terms.load",
    inputs: (app) => [currentSessionKey(app)],
    run: (app) => void app.do.terms.loadTermsPolicy(),
  },
  {
    id: "terms.retry",
    // One boolean covers the whole cycle. A running load turns it false, which ends the current
    // wait, and another retryable failure turns it true again, which starts a new one. That is why
    // a single timeout is enough for repeated tries.
    inputs: (app) => [awaitsRetry(app)],
    run(app) {
      if (!awaitsRetry(app)) return;
      const { loadTermsPolicy } = app.do.terms;
      const timer = setTimeout(loadTermsPolicy, RETRY_MS);
      // Whichever comes first starts the load, the 15 seconds or the server's return. The cleanup
      // then takes away both, so the other does not start a second one.
      const stop = onServerReturn(() => void loadTermsPolicy());
      return () => {
        clearTimeout(timer);
        stop();
      };
    },
  },
  {
    id: "terms.demanded",
    inputs: () => [],
    run: (app) =>
      onTermsAcceptanceRequired(() => {
        const session = currentSession(app);
        const terms = app.slice(termsState);
        const { termsPolicy, termsPolicyLoading } = terms.get();
        // With the gate already up, further refusals must not make it blink, nor a refused load start itself anew.
        if (!session || (termsPolicy ? !termsPolicy.terms_accepted : termsPolicyLoading)) return;
        // Both copies must go before the reload. `termsWithoutServer` looks in the slice and then
        // in the cache, so either one left behind would bring the accepted policy back if the
        // reload failed for want of a network.
        writeOfflineCache(session.user.id, { policy: undefined });
        terms.set({ termsPolicy: null });
        void app.do.terms.loadTermsPolicy();
      }),
  },
];

function awaitsRetry(app: AppRuntime): boolean {
  const { termsRetryWhileOffline, termsPolicyLoading } = app.slice(termsState).get();
  return termsRetryWhileOffline && !termsPolicyLoading;
}
