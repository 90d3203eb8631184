/*
 * Issues personal invitation codes up to a quota and collects phone numbers for a waiting list.
 * Invites live in the map shared with admission, keyed by code, and a user's own are found by
 * filtering on the creator.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { invitesByCode, phoneOf, type Invite } from "../../accounts/admission.ts";
import { displayName, userById } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

const QUOTA = 5;

/** Personal invitations, and the waiting list for those who have none. */
export function invites(messenger: Messenger): void {
  const waitingPhones = messenger.keep("waitlist", () => new Set<string>());
  const invitesOf = (user: User) => [...invitesByCode(messenger).values()].filter((one) => one.creatorId === user.id);

  const inviteRecord = ({ id, code, usedById }: Invite) => ({
    id,
    code,
    status: usedById ? "used" : "active",
    used_user_label: usedById && displayName(userById(messenger.organisation, usedById)),
  });

  messenger.route("GET /v1/invites", ({ user }) => {
    // Used invites count too: after two invites, three remain, whether or not anyone has accepted
    // them. The map keeps insertion order, so reversing puts the newest first.
    const own = invitesOf(user);
    return { remaining_invites: QUOTA - own.length, total_quota: QUOTA, invites: own.map(inviteRecord).reverse() };
  });

  messenger.route("POST /v1/invites", ({ user }) => {
    if (invitesOf(user).length >= QUOTA) throw new Refusal(409, "invite_quota_exceeded", "Приглашения закончились.");
    // Four random bytes become eight hexadecimal characters.
    const invite = { id: randomUUID(), code: randomBytes(4).toString("hex").toUpperCase(), creatorId: user.id };
    invitesByCode(messenger).set(invite.code, invite);
    return inviteRecord(invite);
  });

  messenger.publicRoute("POST /v1/auth/waitlist", ({ body }) => {
    // A set, so joining again with the same number changes nothing and gets the same answer.
    waitingPhones.add(phoneOf(body));
    return {};
  });
}
