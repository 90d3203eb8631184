import { writeOfflineCache } from "../../core/storage/offlineCache.ts";
import { apiGetCurrentPolicies } from "../../core/endpoints/startReads.ts";
import { isRetryableError } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { onServerReturn } from "../../core/requests/serverReturn.ts";
import { onTermsAcceptanceRequired } from "../../core/requests/termsEvent.ts";
import type { AuthSession, TermsPolicy } from "../../records/session.ts";
import { later } from "../../runtime/later.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isSameUserSession } from "../record/sessionRecordRules.ts";
import { currentSession, currentSessionKey } from "../sessionState.ts";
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

const acceptance = later(async () => (await import("./acceptTerms.ts")).createTermsAcceptance);

export function takePolicy(app: AppRuntime, { user }: AuthSession, policy: TermsPolicy): void {
  writeOfflineCache(user.id, { policy });
  app.slice(termsState).set({ termsPolicy: policy, termsPolicyLoading: false, termsRetryWhileOffline: false });
}

export function createTermsHandlers(app: AppRuntime): TermsHandlers {
  const terms = app.slice(termsState);
  const { acceptTerms } = acceptance(app);
  let termsRequestGeneration = 0;

  function takeLoadFailure({ user }: AuthSession, error: unknown) {
    const retryable = isRetryableError(error);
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
    if (!session) return terms.set(termsState.initial());
    const { termsPolicy } = terms.get();
    // An answer that set out before the terms were accepted would bring the gate back.
    const isLatest = () =>
      generation === termsRequestGeneration &&
      terms.get().termsPolicy === termsPolicy &&
      isSameUserSession(currentSession(app), session);
    terms.set({ termsPolicyLoading: true, termsError: "" });
    try {
      const policy = await apiGetCurrentPolicies(session.accessToken);
      if (isLatest()) takePolicy(app, session, policy);
    } catch (error) {
      if (isLatest()) takeLoadFailure(session, error);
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
    inputs: (app) => [awaitsRetry(app)],
    run(app) {
      if (!awaitsRetry(app)) return;
      const { loadTermsPolicy } = app.do.terms;
      const timer = setTimeout(loadTermsPolicy, RETRY_MS);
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
