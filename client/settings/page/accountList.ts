import type { AppRuntime } from "../../runtime/runtime.ts";
import type { Slice } from "../../runtime/slice.ts";
import { currentSession } from "../../session/sessionState.ts";

/** A list that the server keeps of the account. It keeps its last content through reloads and failures. */
export interface AccountList<Item> {
  /** Null before the first answer. */
  items: readonly Item[] | null;
  loading: boolean;
  error: string;
}

/** The returned loader lets only its latest call of this account apply anything. */
export function createListLoader<Item>(
  app: AppRuntime,
  list: Pick<Slice<AccountList<Item>>, "set">,
  read: (accessToken: string) => Promise<readonly Item[] | undefined>,
  describeError: (error: unknown) => string,
): () => Promise<void> {
  let latest = 0;
  return async () => {
    const session = currentSession(app);
    if (!session) return;
    const { account } = app;
    const own = ++latest;
    list.set({ loading: true, error: "" });
    const outcome = await read(session.accessToken).then(
      (items) => ({ items: items ?? [] }),
      (error: unknown) => ({ error: describeError(error) }),
    );
    if (own === latest && app.account === account) list.set({ ...outcome, loading: false });
  };
}
