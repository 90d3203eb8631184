import { apiDiscoverContacts } from "../../core/endpoints/contacts.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { storeFoundPeople } from "../../session/contacts/contactDiscovery.ts";
import { hashPhoneNumberList } from "./hashPhoneNumberList.ts";

export interface DiscoveryHandlers {
  /** Looks for the people whose numbers the text holds, one a line. Gives back the lines that are no phone numbers. */
  discoverContacts(text: string): Promise<readonly string[]>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    discovery: DiscoveryHandlers;
  }
}

export function createDiscoveryHandlers(app: AppRuntime): DiscoveryHandlers {
  const { status } = app.do;

  return {
    async discoverContacts(text) {
      const session = currentSession(app);
      const { account } = app;
      if (!session) return [];
      status.setErrorText("");
      const { numbers, hashes, invalidEntries } = await hashPhoneNumberList(text);
      // A team's list holds the own number, too, which finds nobody. Only its end is known.
      const others = numbers.filter((number) => number.slice(-4) !== session.user.phone_last4);
      try {
        const found = await status.whileBusy(() =>
          apiDiscoverContacts(session.accessToken, { consent: true, phoneHashes: hashes }),
        );
        if (app.account !== account) return [];
        storeFoundPeople(app, { ...found, asked_count: others.length + invalidEntries.length });
        const count = found.matched_count ?? 0;
        status.setStatusText(`Найдено совпадений: ${count}. Можно открыть диалог или собрать группу.`);
      } catch (error) {
        if (app.account === account) status.setErrorText(describeFailure(error, "Не удалось найти контакты"));
      }
      return invalidEntries;
    },
  };
}
