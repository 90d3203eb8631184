import { createStore, type StoreApi } from "zustand/vanilla";
import type { SsoIdentity } from "../client/ssoAccount.ts";
import type { SsoClient, SsoLinkResult } from "../client/ssoClient.ts";
import { SsoError, ssoErrorMessage, SsoSessionUnavailableError } from "../client/ssoError.ts";

export interface IdentityListState {
  /** Without those that have been unlinked. */
  identities: SsoIdentity[];
  loading: boolean;
  error: string;
  notice: string;
  sessionUnavailable: boolean;
  /** The identity whose unlinking waits for a yes, or runs. */
  chosen: SsoIdentity | null;
  unlinking: boolean;
}

/** The work identities of an account. Nothing counts as linked or unlinked until the server's list says so. */
export interface IdentityList {
  store: StoreApi<IdentityListState>;
  /** Loads the list. The returned function stops all work. */
  start(): () => void;
  refresh(): Promise<void>;
  /** Fails unless the list shows the new identity. */
  confirmLinked(link: SsoLinkResult): Promise<void>;
  choose(identity: SsoIdentity | null): void;
  unlinkChosen(): Promise<void>;
}

export function createIdentityList(client: SsoClient): IdentityList {
  const store = createStore<IdentityListState>(() => ({
    identities: [],
    loading: true,
    error: "",
    notice: "",
    sessionUnavailable: false,
    chosen: null,
    unlinking: false,
  }));
  const { getState: get, setState: set } = store;
  let life = new AbortController();

  /** `verify` throws when the list contradicts what has just been done. Tells whether the list was taken. */
  async function load(verify?: (active: SsoIdentity[]) => void): Promise<boolean> {
    const { signal } = life;
    set({ loading: true, error: "" });
    try {
      const identities = (await client.identities(signal)).filter((identity) => !identity.unlinked_at);
      verify?.(identities);
      set({ identities, loading: false, sessionUnavailable: false });
      return true;
    } catch (error) {
      const sessionUnavailable = error instanceof SsoSessionUnavailableError;
      if (!signal.aborted) set({ loading: false, error: ssoErrorMessage(error), sessionUnavailable });
      return false;
    }
  }

  return {
    store,

    start() {
      const own = (life = new AbortController());
      void load();
      return () => own.abort();
    },

    async refresh() {
      if (!get().loading && !get().unlinking) await load();
    },

    async confirmLinked({ identity_id, provider_id }) {
      if (get().loading) throw new SsoError("Дождитесь обновления способов входа и повторите проверку.");
      const listed = await load((active) => {
        if (active.some((identity) => identity.id === identity_id && identity.provider_id === provider_id)) return;
        throw new SsoError("Не удалось подтвердить привязку. Обновите список способов входа.");
      });
      if (!listed) throw new SsoError(get().error);
      set({ notice: "Корпоративный вход подключён. Ваш аккаунт, чаты и телефон сохранены." });
    },

    choose(chosen) {
      if (!isBlocked(get())) set({ chosen, notice: "" });
    },

    async unlinkChosen() {
      const { chosen } = get();
      if (!chosen || isBlocked(get())) return;
      const { signal } = life;
      set({ unlinking: true });
      try {
        await client.unlink(chosen.id, signal);
      } catch (failure) {
        const error = `Не удалось подтвердить отключение. Обновите список перед повторной попыткой. ${ssoErrorMessage(failure)}`;
        if (!signal.aborted) set({ unlinking: false, chosen: null, error });
        return;
      }
      set({
        unlinking: false,
        chosen: null,
        identities: get().identities.filter(({ id }) => id !== chosen.id),
        notice: "Корпоративный вход отключён. Связанные с ним сессии завершены.",
      });
      await load((active) => {
        if (!active.some(({ id }) => id === chosen.id)) return;
        set({ notice: "" });
        throw new SsoError("Сервер ещё показывает эту учётную запись подключённой. Обновите список способов входа.");
      });
    },
  };
}

/** Nothing may be changed on the strength of a list that is not known to be right. */
export function isBlocked({ loading, unlinking, error }: IdentityListState): boolean {
  return loading || unlinking || error !== "";
}
