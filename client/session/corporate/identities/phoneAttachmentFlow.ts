import { createStore, type StoreApi } from "zustand/vanilla";
import { serverNow } from "../../../../shared/serverClock.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { normalizePhoneNumber } from "../../signIn/phoneNumberRules.ts";
import { assertAttachablePhone, isPhoneCode, type SsoPhoneLink, type SsoPhoneState } from "../client/ssoAccount.ts";
import type { SsoClient } from "../client/ssoClient.ts";
import { SsoError, ssoErrorMessage } from "../client/ssoError.ts";

/** "uncertain": the server may or may not have acted. Nothing is sent again until the user has had the account checked. */
export type PhoneAttachmentStep = "closed" | "phone" | "code" | "uncertain" | "done";

export interface PhoneAttachmentState {
  step: PhoneAttachmentStep;
  /** Null until it has been read. */
  account: SsoPhoneState | null;
  phone: string;
  code: string;
  link: SsoPhoneLink | null;
  /** The server has accepted a code, so no other may be asked for. */
  confirmed: boolean;
  error: string;
  busy: boolean;
}

export interface PhoneAttachmentFlow {
  store: StoreApi<PhoneAttachmentState>;
  /** Reads whether the account has a phone. The returned function stops all work. */
  start(): () => void;
  open(): Promise<void>;
  requestCode(): Promise<void>;
  confirmCode(): Promise<void>;
  check(): Promise<void>;
  close(): void;
}

export const PHONE_LINK_EXPIRED = "Срок запроса истёк. Проверьте состояние и начните заново.";

const CLOSED = { step: "closed", phone: "+7", code: "", link: null, confirmed: false, error: "", busy: false } as const;
const UNCERTAIN = { step: "uncertain", code: "" } as const;

export function createPhoneAttachmentFlow(
  client: SsoClient,
  userId: string,
  onAttached: (account: SsoPhoneState) => void,
): PhoneAttachmentFlow {
  const store = createStore<PhoneAttachmentState>(() => ({ account: null, ...CLOSED }));
  const { getState: get, setState: set } = store;
  let life = new AbortController();

  async function run(step: (signal: AbortSignal) => Promise<unknown>, onFailure?: typeof UNCERTAIN) {
    if (get().busy) return;
    const { signal } = life;
    set({ busy: true, error: "" });
    try {
      await step(signal);
      set({ busy: false });
    } catch (error) {
      if (!signal.aborted) set({ ...onFailure, busy: false, error: ssoErrorMessage(error) });
    }
  }

  function settle(account: SsoPhoneState) {
    if (account.has_phone) {
      onAttached(account);
      return set({ account, step: "done", link: null, code: "", phone: "" });
    }
    const { confirmed, link } = get();
    if (confirmed) {
      throw new SsoError("Сервер подтвердил привязку, но профиль ещё не обновлён. Повторите проверку состояния.");
    }
    set(link && !hasExpired(link) ? { account, step: "code" } : { account, step: "phone", link: null });
  }

  const check = () => run(async (signal) => settle(await client.phoneState(userId, signal)));

  return {
    store,
    check,

    start() {
      const own = (life = new AbortController());
      set(CLOSED);
      void run(async (signal) => set({ account: await client.phoneState(userId, signal) }));
      return () => own.abort();
    },

    async open() {
      const { account, error, busy } = get();
      if (account && !error && !busy) set({ step: "phone" });
      else await check();
    },

    async requestCode() {
      let phone: string;
      try {
        phone = normalizePhoneNumber(get().phone);
        assertAttachablePhone(phone);
      } catch (error) {
        return set({ error: describeFailure(error, "Проверьте номер телефона.") });
      }
      await run(async (signal) => {
        const account = await client.phoneState(userId, signal);
        if (account.has_phone) return settle(account);
        set({ link: await client.startPhone(phone, signal), phone, code: "", step: "code" });
      }, UNCERTAIN);
    },

    async confirmCode() {
      const { link, code } = get();
      if (!link || !isPhoneCode(code)) return set({ error: "Введите шестизначный код из SMS." });
      if (hasExpired(link)) return set({ ...UNCERTAIN, error: PHONE_LINK_EXPIRED });
      await run(async (signal) => {
        await client.confirmPhone(link.id, code, signal);
        set({ ...UNCERTAIN, confirmed: true });
        settle(await client.phoneState(userId, signal));
      }, UNCERTAIN);
    },

    close() {
      if (!get().busy) set(CLOSED);
    },
  };
}

function hasExpired(link: SsoPhoneLink): boolean {
  return serverNow() >= Date.parse(link.expires_at);
}
