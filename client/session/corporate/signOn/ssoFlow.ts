import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import type { SsoClient } from "../client/ssoClient.ts";
import { ssoErrorMessage } from "../client/ssoError.ts";
import { createPkcePair, type SsoTransaction } from "../client/ssoTransactions.ts";
import { createProviderWindow } from "./providerWindow.ts";
import { pollTransaction } from "./transactionPoll.ts";

/** "save": the result is held, but handing it over failed. "recovery": the session may be replaced, its successor lost. */
export type SsoFlowPhase = "choose" | "starting" | "waiting" | "exchange" | "save" | "failed" | "recovery";

export interface SsoFlowState {
  open: boolean;
  phase: SsoFlowPhase;
  /** Held until its exchange has succeeded; one that is abandoned before is cancelled at the server. */
  transaction: SsoTransaction | null;
  saving: boolean;
  error: string;
  notice: string;
}

/** Drives one transaction from the choice of an organisation to a saved result. */
export interface SsoFlow {
  store: StoreApi<SsoFlowState>;
  open(): void;
  choose(providerId: string): Promise<void>;
  reopenProvider(): Promise<void>;
  /** Hands the held result over (again). It is never asked of the server twice. */
  save(): Promise<void>;
  reset(): void;
  close(): void;
}

const AT_START = { phase: "choose", transaction: null, saving: false, error: "", notice: "" } as const;

const TEXTS = {
  browserFailed: "Не удалось открыть браузер. Нажмите «Открыть окно входа».",
  browserFailedAgain: "Не удалось открыть браузер. Проверьте подключение и начните заново.",
  popupBlocked: "Браузер заблокировал новое окно. Нажмите «Открыть окно входа».",
  popupBlockedAgain: "Браузер заблокировал новое окно. Разрешите всплывающие окна для Велмо и попробуйте ещё раз.",
  confirmationLost:
    "Не удалось получить результат подтверждения. Сессия могла быть заменена. Выйдите из аккаунта и войдите заново; запрос не будет отправлен повторно.",
  linkNotListed: "Привязка подтверждена, но список способов входа не обновился. Повторите обновление.",
  notSaved: "Не удалось завершить вход на этом устройстве. Повторите попытку.",
};

export function createSsoFlow<Result>(client: SsoClient<Result>, onComplete: (result: Result) => unknown): SsoFlow {
  const store = createStore<SsoFlowState>(() => ({ open: false, ...AT_START }));
  const { getState: get, setState: set } = store;
  const providerWindow = createProviderWindow(client.desktop);
  /** Aborted and replaced by every reset, which voids all that was begun before. */
  let attempt = new AbortController();
  let result: Result | null = null;

  function reset() {
    attempt.abort();
    attempt = new AbortController();
    const { transaction } = get();
    if (transaction) void client.cancel(transaction.id, transaction.verifier);
    result = null;
    providerWindow.close();
    set(AT_START);
  }

  function close() {
    reset();
    set({ open: false });
  }

  async function choose(providerId: string) {
    if (get().phase !== "choose") return;
    const { signal } = attempt;
    set({ phase: "starting" });
    try {
      providerWindow.prepare();
      await exchange(await start(providerId, signal), signal);
    } catch (error) {
      if (signal.aborted) return;
      const lost = get().phase === "exchange" && client.purpose === "reauthenticate";
      reset();
      set(
        lost
          ? { phase: "recovery", error: TEXTS.confirmationLost }
          : { phase: "failed", error: ssoErrorMessage(error) },
      );
      return;
    }
    await save();
  }

  async function start(providerId: string, signal: AbortSignal): Promise<SsoTransaction> {
    const { verifier, challenge } = await createPkcePair();
    signal.throwIfAborted();
    const transaction = { ...(await client.start(providerId, challenge, signal)), verifier };
    if (signal.aborted) void client.cancel(transaction.id, verifier);
    signal.throwIfAborted();
    set({ phase: "waiting", transaction });
    const tell = (notice: string) => signal.aborted || set({ notice });
    providerWindow.show(transaction.authorization_url).then(
      (shown) => shown || tell(client.desktop ? TEXTS.browserFailed : TEXTS.popupBlocked),
      () => tell(TEXTS.browserFailed),
    );
    return transaction;
  }

  async function exchange(transaction: SsoTransaction, signal: AbortSignal) {
    const reference = await pollTransaction(client, transaction, signal, (error) => set({ error }));
    signal.throwIfAborted();
    set({ phase: "exchange", error: "", notice: "" });
    const exchanged = await client.exchange(transaction.id, transaction.verifier, reference, signal);
    signal.throwIfAborted();
    result = exchanged;
    set({ transaction: null });
    providerWindow.close();
  }

  async function save() {
    const held = result;
    if (held === null || get().saving) return;
    const { signal } = attempt;
    set({ saving: true, error: "" });
    try {
      await client.assertCurrent();
      signal.throwIfAborted();
      await onComplete(held);
      if (signal.aborted) return;
      result = null;
      // After a sign-in the whole screen goes away.
      if (client.purpose !== "login") close();
    } catch (failure) {
      if (signal.aborted) return;
      const error = client.purpose === "link" ? TEXTS.linkNotListed : describeFailure(failure, TEXTS.notSaved);
      set({ phase: "save", saving: false, error });
    }
  }

  async function reopenProvider() {
    const { phase, transaction } = get();
    if (phase !== "waiting" || !transaction) return;
    const { signal } = attempt;
    try {
      providerWindow.prepare();
      await client.assertCurrent();
      signal.throwIfAborted();
      const shown = await providerWindow.show(transaction.authorization_url);
      if (signal.aborted) return;
      if (shown) set({ error: "", notice: "" });
      else set(client.desktop ? { error: TEXTS.browserFailedAgain } : { notice: TEXTS.popupBlockedAgain });
    } catch {
      if (!signal.aborted) set({ error: TEXTS.browserFailedAgain });
    }
  }

  return { store, open: () => set({ open: true }), choose, reopenProvider, save, reset, close };
}
