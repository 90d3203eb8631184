import { apiDiscoverContacts } from "../../core/endpoints/contacts.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { currentSession } from "../../session/sessionState.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { hashPhoneNumberList } from "./hashPhoneNumberList.ts";

export interface DiscoveryHandlers {
  discoverContacts(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    discovery: DiscoveryHandlers;
  }
}

export function createDiscoveryHandlers(app: AppRuntime): DiscoveryHandlers {
  const discovery = app.slice(contactDiscovery);
  const line = app.slice(statusLine);

  return {
    async discoverContacts() {
      const session = currentSession(app);
      const { account } = app;
      if (!session) return;
      line.set({ errorText: "" });
      try {
        await app.do.status.whileBusy(async () => {
          const { hashes, invalidEntries } = await hashPhoneNumberList(discovery.get().contactsInput);
          if (app.account !== account) return;
          discovery.set({ contactsErrors: invalidEntries });
          const contactsResult = await apiDiscoverContacts(session.accessToken, { consent: true, phoneHashes: hashes });
          if (app.account !== account) return;
          discovery.set({ contactsResult });
          const count = contactsResult.matched_count ?? 0;
          line.set({ statusText: `Найдено совпадений: ${count}. Можно открыть диалог или собрать группу.` });
        });
      } catch (error) {
        if (app.account === account) line.set({ errorText: describeFailure(error, "Не удалось найти контакты") });
      }
    },
  };
}
