/*
 * Lists and unlinks the work identities of an account, and attaches a phone in two steps. Starting
 * leaves a pending link in a map keyed by user id, and confirming must find that link, so a user
 * has one at a time and a new start replaces the old. Unlinking and starting both demand a fresh
 * sign-in, while confirming relies on the link that start left.
 */
import { randomUUID } from "node:crypto";
import { phoneOf, userByPhone } from "../../accounts/admission.ts";
import { endSession, sessionsOf } from "../../accounts/sessions.ts";
import { identitiesByEmail, requireFreshSignIn } from "../../corporate/workIdentities.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { SAMPLE_CODE } from "../../sample/facts.ts";
import { timeText } from "../../timeText.ts";

interface PhoneLink {
  id: string;
  phone: string;
  expiresAt: number;
  triesLeft: number;
}

const TRIES = 5;

/** The ways into an account: its work identities, and a phone for one that began without. */
export function identities(messenger: Messenger): void {
  const byEmail = identitiesByEmail(messenger);
  const phoneLinks = messenger.keep("phoneLinks", () => new Map<string, PhoneLink>());
  // The map is keyed by email, so finding a user's identities means going through all of them.
  const identitiesOf = (user: User) => [...byEmail.values()].filter(({ userId }) => userId === user.id);

  // Runs at start and again at confirm, because the number or the account may have gained a link
  // between the two steps.
  function requireAttachable(user: User, phone: string): void {
    if (user.phone || userByPhone(messenger, phone)) throw new Refusal(409, "phone_taken", "Номер уже привязан.");
  }

  messenger.route("GET /v1/auth/identities", ({ user }) => ({
    identities: identitiesOf(user).map(({ id, providerId }) => ({ id, provider_id: providerId })),
  }));

  messenger.route("POST /v1/auth/identities/:id/unlink", (request) => {
    const { user, param } = request;
    requireFreshSignIn(messenger, request);
    const own = identitiesOf(user);
    const identity = own.find(({ id }) => id === param("id"));
    if (!identity) throw new Refusal(404, "identity_not_found", "Учётная запись не найдена.");
    // The last identity may go only if a phone remains to sign in with and the policy still allows
    // that. With one identity, a phone and the policy "required", the answer is still 409.
    if (own.length === 1 && (!user.phone || messenger.settings.ssoPolicy === "required")) {
      throw new Refusal(409, "last_sign_in_method", "Это единственный способ входа в аккаунт.");
    }
    byEmail.delete(identity.email);
    // Only sessions opened through this identity end; those begun another way go on. The list is
    // taken before the loop, so its length is the number to report.
    const opened = sessionsOf(messenger, user.id).filter(({ identityId }) => identityId === identity.id);
    for (const session of opened) endSession(messenger, session);
    return { revoked_sessions: opened.length };
  });

  messenger.route("POST /v1/auth/identities/phone/start", (request) => {
    requireFreshSignIn(messenger, request);
    const phone = phoneOf(request.body);
    requireAttachable(request.user, phone);
    const link = {
      id: randomUUID(),
      phone,
      expiresAt: Date.now() + messenger.settings.codeSeconds * 1000,
      triesLeft: TRIES,
    };
    phoneLinks.set(request.user.id, link);
    return { id: link.id, expires_at: timeText(link.expiresAt) };
  });

  messenger.route("POST /v1/auth/identities/phone/confirm", ({ user, body }) => {
    const link = phoneLinks.get(user.id);
    // A missing link, another id, spent tries and a passed deadline all give the same answer. The
    // fifth wrong code brings triesLeft from 1 to 0, so a sixth attempt stops here even with the
    // right code.
    if (link?.id !== body.text("id") || link.triesLeft === 0 || Date.now() >= link.expiresAt) {
      throw new Refusal(400, "expired_otp", "Срок действия кода истёк.");
    }
    if (body.text("code") !== SAMPLE_CODE) {
      link.triesLeft -= 1;
      throw new Refusal(400, "invalid_otp", "Неверный код подтверждения.");
    }
    requireAttachable(user, link.phone);
    user.phone = link.phone;
    phoneLinks.delete(user.id);
    return { ok: true };
  });
}
