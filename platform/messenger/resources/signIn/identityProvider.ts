/*
 * Serves the pages on which a user picks a work account during corporate sign-on. The ticket in
 * the path finds the transaction, and both GET and POST answer only while it is pending. A choice
 * completes the shared transaction with a fresh reference, which the client then trades in at the
 * exchange.
 */
import { newSecret } from "../../accounts/sessions.ts";
import type { WorkAccount } from "../../corporate/directory.ts";
import { accountChoicePage, closingPage } from "../../corporate/providerPages.ts";
import { PROVIDER_PATH, statusOf, type Transaction, transactionsById } from "../../corporate/transactions.ts";
import { identitiesByEmail } from "../../corporate/workIdentities.ts";
import type { Reply } from "../../http/replies.ts";
import type { PublicRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";

/** Stands in for an organisation's own sign-in pages. Its people need no password. */
export function identityProvider(messenger: Messenger): void {
  // Wraps both routes in one check, so an unknown, expired or finished ticket gets the same
  // closing page and the handlers can rely on a pending transaction.
  function page(method: string, answer: (transaction: Transaction, request: PublicRequest) => Reply) {
    messenger.publicRoute(`${method} ${PROVIDER_PATH}/:ticket`, (request) => {
      const found = transactionsById(messenger)
        .values()
        .find(({ ticket }) => ticket === request.param("ticket"));
      if (found && statusOf(found) === "pending") return answer(found, request);
      return closingPage("Рабочий вход", "Ссылка больше не действует", "Вернитесь в Велмо и начните вход заново.");
    });
  }

  page("GET", ({ provider }) => accountChoicePage(provider));

  page("POST", (transaction, { body }) => {
    const { provider } = transaction;
    const account = provider.accounts.find(({ email }) => email === body.text("email"));
    // Any post without one of the provider's emails counts as giving up and ends the transaction.
    if (!account) {
      transaction.status = "cancelled";
      return closingPage(provider.name, "Вход отменён", "Это окно можно закрыть.");
    }
    const objection = objectionTo(messenger, transaction, account);
    // The status is still pending here, so the page can be shown again with the objection and
    // another account chosen.
    if (objection) return accountChoicePage(provider, objection);

    const reference = newSecret();
    // From here on the ticket no longer opens a page. Status and completion are set together, as
    // the exchange needs both.
    transaction.status = "completed";
    transaction.completion = { reference, account };
    const link = `velmo://auth/sso#transaction_id=${transaction.id}&completion_reference=${reference}`;
    const text = "Вернитесь в Велмо: вход завершится сам. Это окно можно закрыть.";
    // Only a desktop client gets the link back into the app; others learn the outcome by asking
    // for the status.
    return closingPage(provider.name, "Вход подтверждён", text, transaction.returnsToDesktop ? link : undefined);
  });
}

/** The exchange would refuse this account too, but by then the user could no longer choose another. */
function objectionTo(messenger: Messenger, { purpose, session }: Transaction, { email }: WorkAccount): string {
  // An account never used before has no identity. That is fine for linking, but fails a
  // reauthentication, whose session always has one.
  const identity = identitiesByEmail(messenger).get(email);
  if (purpose === "reauthenticate" && identity?.id !== session?.identityId) {
    return "Сессия открыта через другую учётную запись. Выберите ту же.";
  }
  const isTaken = purpose === "link" && identity && identity.userId !== session?.user.id;
  return isTaken ? "Эта учётная запись уже подключена к другому аккаунту." : "";
}
