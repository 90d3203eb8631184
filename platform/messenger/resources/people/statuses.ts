/*
 * Keeps and announces three things about a user: the status they set, whether they are online, and
 * whether they are in a call. Changes arrive through the routes, the presence events and the call
 * events, and go out to connected users who may see the person. The batch route gives the same
 * facts on request. Each fact carries a revision, so that a client can tell a newer record from an
 * older one.
 */
import { randomUUID } from "node:crypto";
import { availabilityRecord, currentAvailability } from "../../accounts/availability.ts";
import { areBlocked } from "../../accounts/blocks.ts";
import { areAcquainted, userById } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import type { Availability, User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";

/**
 * These three spans are sent out as end times, until which a client may rely on what it was told.
 */
const VISIBILITY_MS = 10 * 60_000;
const PRESENCE_MS = 5 * 60_000;
const CALL_ACTIVITY_MS = 60_000;
const MAX_BATCH = 100;
const MAX_MESSAGE_LENGTH = 160;

export function statuses(messenger: Messenger): void {
  const { organisation, realtime } = messenger;
  // Presence revisions count within one run of the server.
  const generation = randomUUID();
  // A user without an entry counts as revision 1, so the first change makes it 2. The generation
  // sent along tells clients when the count has begun again.
  const presenceRevisions = new Map<string, number>();

  function presenceRecord(user: User) {
    const { kind, revision, startsAt } = currentAvailability(user);
    // Someone away is shown offline even with open connections, and their last seen time is the
    // start of the absence, so later activity does not show.
    const online = kind !== "away" && (user.appearsOnline || realtime.socketCount(user.id) > 0);
    return {
      user_id: user.id,
      online,
      last_seen_at: timeText(kind === "away" ? startsAt : user.lastSeenAt),
      presence_valid_until: online ? timeText(Date.now() + PRESENCE_MS) : undefined,
      presence_generation: generation,
      presence_revision: presenceRevisions.get(user.id) ?? 1,
      status_revision: revision,
    };
  }

  const maySee = (viewer: User, user: User) => areAcquainted(organisation, viewer, user) && !areBlocked(viewer, user);
  // This goes through all connected users and checks each, so the cost of one change grows with
  // the number of listeners.
  const watchersOf = (user: User) => realtime.listenerIds().filter((id) => maySee(userById(organisation, id), user));

  const ownStatusRecord = (user: User) => ({ status: availabilityRecord(user), server_time: timeText(Date.now()) });

  // Changing the text of an absence begun at 10:00 leaves its start at 10:00, while the revision
  // goes up, say from 4 to 5. Moving to another kind takes the new start.
  function setStatus(user: User, status: Omit<Availability, "revision">) {
    const held = currentAvailability(user);
    // Rewording a status does not begin it anew.
    const startsAt = held.kind === status.kind ? held.startsAt : status.startsAt;
    user.availability = { ...status, startsAt, revision: held.revision + 1 };
    // The revision is taken out of the record because the event carries it under another name,
    // beside the presence revision used elsewhere.
    const { revision, ...record } = availabilityRecord(user);
    const away_effective_at = status.kind === "away" ? record.starts_at : undefined;
    const payload = { ...record, status_revision: revision, away_effective_at };
    for (const id of watchersOf(user)) realtime.publish(id, { type: "user.status.updated", payload });
    return ownStatusRecord(user);
  }

  realtime.presence.on("changed", (userId) => {
    const user = userById(organisation, userId);
    // Once someone real has used an account, its presence is theirs.
    user.appearsOnline = false;
    user.lastSeenAt = Date.now();
    // The count goes up even for someone away, whose change is not announced, so the next record
    // they send is still newer.
    presenceRevisions.set(userId, (presenceRevisions.get(userId) ?? 1) + 1);
    if (currentAvailability(user).kind === "away") return;
    const event = { type: "user.presence.updated", payload: presenceRecord(user) };
    // The user's own devices are left out, since the change came from them.
    for (const id of watchersOf(user)) if (id !== userId) realtime.publish(id, event);
  });

  messenger.happenings.on("callActivityChanged", (user) => {
    const { kind, revision: status_revision } = currentAvailability(user);
    const payload = { user_id: user.id, status_revision, call_activity: callActivityRecord(user, Date.now()) };
    // Someone who is away is not given away by their calls.
    const watchers = kind === "away" ? [user.id] : watchersOf(user);
    for (const id of watchers) realtime.publish(id, { type: "user.call_activity.updated", payload });
  });

  messenger.route("GET /v1/profile/me/status", ({ user }) => ({
    call_activity: user.callActivity && callActivityRecord(user, Date.now()),
    ...ownStatusRecord(user),
    editor_enabled: true,
  }));
  messenger.route("PUT /v1/profile/me/status", ({ user, body }) => setStatus(user, requestedStatus(body)));
  // Clearing a status is the same as setting a plain "available", so the revision still rises and
  // watchers are told.
  messenger.route("DELETE /v1/profile/me/status", ({ user }) => setStatus(user, { kind: "available" }));

  messenger.route("POST /v1/user-statuses/batch", ({ user, body }) => {
    const ids = body.texts("user_ids");
    if (ids.length > MAX_BATCH) throw new Refusal(400, "batch_too_large", "Слишком много пользователей в запросе.");
    const now = Date.now();
    // Unknown ids and people the caller may not see are left out without an error, so the answer
    // can be shorter than the request. Clients must match by user id, not by position.
    return {
      server_time: timeText(now),
      statuses: ids
        .flatMap((id) => organisation.users.get(id) ?? [])
        .filter((peer) => maySee(user, peer))
        .map((peer) => ({
          ...availabilityRecord(peer),
          ...presenceRecord(peer),
          call_activity: callActivityRecord(peer, now),
          visibility_valid_until: timeText(now + VISIBILITY_MS),
        })),
    };
  });
}

function callActivityRecord(user: User, now: number) {
  // The invented call lasts while the account merely appears online. The first real presence
  // change clears that flag, and a real activity takes precedence anyway.
  const madeUp = user.appearsOnline && user.appearsOnCall ? { onCall: true, revision: 1 } : undefined;
  const activity = user.callActivity ?? madeUp;
  if (!activity) return undefined;
  // Being away turns the kind to "none" but keeps the revision.
  return {
    kind: activity.onCall && currentAvailability(user).kind !== "away" ? "on_call" : "none",
    revision: activity.revision,
    observed_at: timeText(now),
    valid_until: timeText(now + CALL_ACTIVITY_MS),
  };
}

function requestedStatus(body: RequestBody): Omit<Availability, "revision"> {
  const kind = body.text("kind");
  const message = body.text("message").trim() || undefined;
  // Counts what a reader sees as characters: an emoji made of several code points is one, where
  // `length` would count more.
  const characters = [...new Intl.Segmenter().segment(message ?? "")];
  if (characters.length > MAX_MESSAGE_LENGTH) throw invalidStatus("Сообщение статуса слишком длинное.");
  if (kind === "available") return { kind, message };
  if (kind !== "away" && kind !== "vacation") throw invalidStatus("Такого статуса нет.");
  const expiresAt = body.text("expires_at") ? Date.parse(body.text("expires_at")) : undefined;
  // The comparison is negated on purpose: an unreadable date parses to NaN, which fails every
  // comparison and would slip past a check for `<=`.
  if (expiresAt !== undefined && !(expiresAt > Date.now())) throw invalidStatus("Выберите время в будущем.");
  return { kind, message, startsAt: Date.now(), expiresAt, timeZone: body.text("time_zone") || undefined };
}

function invalidStatus(message: string): Refusal {
  return new Refusal(400, "invalid_status", message);
}
