import {
  apiDeleteOAuthConnection,
  apiGetOAuthConnection,
  apiListOAuthConnections,
} from "../../core/endpoints/profile.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import type { OAuthConnection } from "../../records/account.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, loginSignal } from "../../session/login.ts";
import { createListLoader } from "../page/accountList.ts";
import { connectionList } from "./connectionList.ts";
import { describeOAuthConnectionsError, isRevoked, oauthProviderLabel } from "./connectionTexts.ts";

export interface ConnectionHandlers {
  loadOAuthConnections(): Promise<void>;
  /** Adds to a listed connection which agents use it. */
  loadOAuthConnectionUsage(id: string): Promise<void>;
  /** Asks first; tells whether the connection is now revoked. Throws what has failed. */
  revokeOAuthConnection(connection: OAuthConnection): Promise<boolean>;
}

export function createConnectionHandlers(app: AppRuntime): ConnectionHandlers {
  const list = app.slice(connectionList);
  const readConnections = async (token: string) => (await apiListOAuthConnections(token)).connections;
  const loadOAuthConnections = createListLoader(app, list, readConnections, describeOAuthConnectionsError);

  return {
    loadOAuthConnections,

    async loadOAuthConnectionUsage(id) {
      const login = currentLogin(app);
      const listed = list.get().items?.find((connection) => connection.id === id);
      if (!login || !listed) return;
      try {
        const reply = await apiGetOAuthConnection(login.accessToken, id);
        // Always a list: an open card asks again for as long as it has none.
        const details = { ...reply, usage: reply.usage ?? [] };
        // By identity: an entry that a reload has replaced meanwhile is newer than this answer.
        list.set(({ items }) => ({ items: items && items.map((held) => (held === listed ? details : held)) }));
      } catch (error) {
        if (login.isCurrent()) list.set({ error: describeOAuthConnectionsError(error) });
      }
    },

    async revokeOAuthConnection(connection) {
      const { id, provider, account_label, account_id } = connection;
      if (isRevoked(connection)) return false;
      const confirmed = await askToConfirm({
        title: `Отключить ${account_label || account_id || oauthProviderLabel(provider)}?`,
        text: "Доступ будет удалён везде, где этот аккаунт используется агентами.",
        confirmLabel: "Отключить",
        danger: true,
        signal: loginSignal(app),
      });
      const login = currentLogin(app);
      if (!confirmed || !login) return false;

      list.set({ revokingId: id });
      try {
        await apiDeleteOAuthConnection(login.accessToken, id);
        if (login.isCurrent()) await loadOAuthConnections();
        return true;
      } catch (error) {
        throw new Error(describeOAuthConnectionsError(error), { cause: error });
      } finally {
        if (list.get().revokingId === id) list.set({ revokingId: "" });
      }
    },
  };
}
