/*
 * Keeps the links between work accounts and users in one map that lives with the messenger, keyed
 * by email and first filled from the provider directory. Linking adds to that same map, and a
 * separate check tells whether the caller's session is recent enough for such a change.
 */
import { randomUUID } from "node:crypto";
import { sessionsOf } from "../accounts/sessions.ts";
import { Refusal } from "../http/replies.ts";
import type { Caller } from "../http/router.ts";
import type { Messenger } from "../messenger.ts";
import { PROVIDERS } from "./directory.ts";

/** A work account that opens a user's account. */
export interface WorkIdentity {
  id: string;
  providerId: string;
  email: string;
  userId: string;
}

const FRESH_SIGN_IN_MS = 300_000;

export function identitiesByEmail(messenger: Messenger): Map<string, WorkIdentity> {
  return messenger.keep("workIdentities", () => {
    // An account without a `userId` gives an empty list, so it has no identity until it is linked.
    const linked = PROVIDERS.flatMap(({ id: providerId, accounts }) =>
      accounts.flatMap(({ email, userId }) => (userId ? [{ id: randomUUID(), providerId, email, userId }] : [])),
    );
    return new Map(linked.map((identity) => [identity.email, identity]));
  });
}

/**
 * An identity already held for this email is replaced, under a new id.
 */
export function linkIdentity(messenger: Messenger, details: Omit<WorkIdentity, "id">): WorkIdentity {
  const identity = { id: randomUUID(), ...details };
  identitiesByEmail(messenger).set(identity.email, identity);
  return identity;
}

/** The ways into an account are changed only by someone who has just proved who they are. */
export function requireFreshSignIn(messenger: Messenger, { user, sessionId }: Caller): void {
  const session = sessionsOf(messenger, user.id).find(({ id }) => id === sessionId);
  // A session opened exactly 300,000 ms ago still passes; a paired one is refused whatever its
  // age.
  if (session && !session.paired && Date.now() - session.openedAt <= FRESH_SIGN_IN_MS) return;
  throw new Refusal(403, "fresh_sign_in_required", "Войдите в аккаунт заново и повторите.");
}
