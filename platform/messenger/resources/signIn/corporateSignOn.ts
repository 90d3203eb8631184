/*
 * Runs corporate sign-on as a transaction that a client opens, watches and finally exchanges for a
 * result. The client keeps a verifier whose challenge it sent at the start, and must show it for
 * each later step. In between, the browser follows a link with a separate ticket, and the
 * provider's pages mark the shared transaction completed. The purpose decides the outcome: login
 * enters an account, link attaches an identity to the asking user, and reauthenticate replaces the
 * asking session.
 */
import { randomUUID } from "node:crypto";
import { isOneOf } from "../../../../shared/untrusted.ts";
import { checkedChallenge, provesChallenge } from "../../accounts/proofKeys.ts";
import {
  authenticate,
  newSecret,
  retireSession,
  type Session,
  sessionOfToken,
  sessionsOf,
  signIn,
} from "../../accounts/sessions.ts";
import { addUser, userById } from "../../accounts/users.ts";
import { PROVIDER_RECORDS, providerRecord, PROVIDERS, type WorkAccount } from "../../corporate/directory.ts";
import { PROVIDER_PATH, statusOf, type Transaction, transactionsById } from "../../corporate/transactions.ts";
import {
  identitiesByEmail,
  linkIdentity,
  requireFreshSignIn,
  type WorkIdentity,
} from "../../corporate/workIdentities.ts";
import { Refusal } from "../../http/replies.ts";
import type { PublicRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";

const LIFE_MS = 600_000;

/** The messenger's half of corporate sign-on. The pages that the user meets in between are the identity provider's. */
export function corporateSignOn(messenger: Messenger): void {
  const transactions = transactionsById(messenger);

  // A wrong verifier gets the same answer as an unknown id, so the reply does not tell which of
  // the two failed.
  function ownTransaction({ param, body }: PublicRequest): Transaction {
    const found = transactions.get(param("id"));
    if (found && provesChallenge(body.text("verifier"), found.challenge)) return found;
    throw new Refusal(404, "transaction_not_found", "Запрос входа не найден.");
  }

  // The "@" before the domain keeps a longer domain with the same ending from matching.
  // Suggestions are an extra; the full provider list is returned regardless.
  messenger.publicRoute("POST /v1/auth/sso/resolve", ({ body }) => ({
    providers: PROVIDER_RECORDS,
    suggested_providers: PROVIDERS.filter(({ domain }) => body.text("email").endsWith(`@${domain}`)).map(
      providerRecord,
    ),
  }));

  messenger.publicRoute("POST /v1/auth/sso/transactions", (request) => {
    const { body, origin } = request;
    const provider = PROVIDERS.find(({ id }) => id === body.text("provider_id"));
    const purpose = body.text("purpose");
    if (!provider || !isOneOf(["login", "link", "reauthenticate"], purpose)) {
      throw new Refusal(400, "invalid_transaction", "Такого способа входа нет.");
    }
    // Old transactions are cleared when a new one starts. They stay for ten minutes past their
    // expiry, twenty after their start, so a late status request can still find them.
    for (const old of transactions.values()) if (Date.now() > old.expiresAt + LIFE_MS) transactions.delete(old.id);
    // Checks made while the object is built, of the challenge and of the asking session, can
    // throw; nothing has been stored by then. A login carries no session, which is how resultOf
    // recognises it.
    const transaction: Transaction = {
      id: randomUUID(),
      provider,
      purpose,
      status: "pending",
      expiresAt: Date.now() + LIFE_MS,
      challenge: checkedChallenge(body.text("client_challenge")),
      device: { deviceId: body.text("device_id"), platform: body.text("platform") },
      returnsToDesktop: body.text("return_kind") === "desktop",
      ticket: newSecret(),
      session: purpose === "login" ? undefined : askingSession(messenger, request, purpose),
    };
    transactions.set(transaction.id, transaction);
    const { id, ticket, expiresAt } = transaction;
    return { id, authorization_url: `${origin}${PROVIDER_PATH}/${ticket}`, expires_at: timeText(expiresAt) };
  });

  messenger.publicRoute("POST /v1/auth/sso/transactions/:id/status", (request) => {
    const found = ownTransaction(request);
    const status = statusOf(found);
    // The reference is handed out only in the completed state, and the exchange demands it back.
    const completion_reference = status === "completed" ? found.completion?.reference : undefined;
    return { id: found.id, status, expires_at: timeText(found.expiresAt), completion_reference };
  });

  messenger.publicRoute("POST /v1/auth/sso/transactions/:id/cancel", (request) => {
    const found = ownTransaction(request);
    // A consumed transaction has already given its result, so cancelling leaves its status alone.
    if (found.status !== "consumed") found.status = "cancelled";
  });

  messenger.publicRoute("POST /v1/auth/sso/transactions/:id/exchange", (request) => {
    const found = ownTransaction(request);
    const { completion, session, purpose } = found;
    const fits =
      completion?.reference === request.body.text("completion_reference") && purpose === request.body.text("purpose");
    // The asking session may have ended while the user was on the provider's pages; its
    // transaction must not link or renew anything then.
    const sessionEnded = session && !sessionsOf(messenger, session.user.id).includes(session);
    if (!fits || sessionEnded || statusOf(found) !== "completed") {
      throw new Refusal(409, "transaction_closed", "Запрос входа завершён или истёк.");
    }
    // Marked before the result is worked out: a second exchange gets 409, even if resultOf refused
    // the first.
    found.status = "consumed";
    return resultOf(messenger, found, completion.account);
  });
}

/**
 * Finds the session behind a link or reauthenticate request. Linking needs a valid, recently
 * opened session, while confirming accepts a lapsed one.
 */
function askingSession(
  messenger: Messenger,
  { accessToken, body }: PublicRequest,
  purpose: Transaction["purpose"],
): Session {
  // A confirmation is what a lapsed session asks for, so there the token only has to be genuine.
  if (purpose === "link") requireFreshSignIn(messenger, authenticate(messenger, accessToken));
  const session = sessionOfToken(messenger, accessToken);
  // Confirming also requires that the session was opened through a work identity and on the same
  // device, because resultOf compares that identity with the chosen account.
  if (session && (purpose === "link" || (session.identityId && session.deviceId === body.text("device_id"))))
    return session;
  throw new Refusal(401, "unauthorized", "Войдите снова.");
}

function resultOf(messenger: Messenger, transaction: Transaction, account: WorkAccount) {
  const { session, provider, purpose, device } = transaction;
  const known = identitiesByEmail(messenger).get(account.email);
  // Called only where no identity is known for the email, so an existing link is never made twice.
  const link = (userId: string) => linkIdentity(messenger, { providerId: provider.id, email: account.email, userId });
  // The new session remembers the identity it came through; a later reauthentication depends on
  // that.
  const enter = ({ id, userId }: WorkIdentity) => ({
    ...signIn(messenger, userById(messenger.organisation, userId), device, { identityId: id }),
    auth_method: "oidc",
  });

  // A known identity enters its own user's account. An unknown one first gets a new user, whose
  // profile counts as completed because the names come from the provider's record.
  if (!session) {
    const { firstName, lastName } = account;
    return enter(
      known ?? link(addUser(messenger.organisation, { firstName, lastName, profileCompletedAt: Date.now() }).id),
    );
  }
  // Linking an identity that the user already has succeeds and returns the existing id.
  if (purpose === "link") {
    if (known && known.userId !== session.user.id) {
      throw new Refusal(422, "identity_taken", "Эта учётная запись подключена к другому аккаунту.");
    }
    return { identity_id: (known ?? link(session.user.id)).id, provider_id: provider.id };
  }
  if (!known || known.id !== session.identityId)
    throw new Refusal(403, "identity_mismatch", "Это другая учётная запись.");
  // The old session is retired before the new one opens, so a confirmation replaces a session
  // instead of adding one.
  retireSession(messenger, session);
  return enter(known);
}
