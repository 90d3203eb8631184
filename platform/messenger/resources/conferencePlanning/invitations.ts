import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import type { StoredConference } from "../conferences/storedConference.ts";
import { type StoredInvitation, type StoredPlan, storedPlans } from "./storedPlan.ts";

const DELIVERY_MS = 3000;

/** Who is invited from now on. Those who no longer are keep their row, so that the organiser can see it. */
export function setInvitees(
  conference: StoredConference,
  plan: StoredPlan,
  { people, emails }: { people: ReadonlySet<User>; emails: ReadonlySet<string> },
): void {
  const wanted = new Map<string, Partial<StoredInvitation>>();
  for (const { id } of people) wanted.set(id, { userId: id });
  for (const email of emails) wanted.set(email, { email });
  for (const invitation of plan.invitations) {
    const isWanted = wanted.delete(invitation.userId ?? invitation.email ?? "");
    if (isWanted && invitation.status !== "active" && invitation.email) invitation.delivery = "queued";
    invitation.status = isWanted ? "active" : invitation.userId ? "revoked" : "removed";
  }
  for (const invitee of wanted.values()) {
    const delivery = invitee.email ? "queued" : undefined;
    plan.invitations.push({ id: randomUUID(), status: "active", delivery, ...invitee });
  }
  conference.invitedIds = new Set([...people].map(({ id }) => id));
}

/**
 * No letter leaves this machine. One to an address that can never exist comes back, any other arrives.
 * Gives the function that sends what is queued.
 */
export function startMail(messenger: Messenger): (plan: StoredPlan) => void {
  const { settings, closing } = messenger;
  const onItsWay = new Set<StoredInvitation>();

  async function deliver(invitation: StoredInvitation): Promise<void> {
    onItsWay.add(invitation);
    await sleep(DELIVERY_MS * settings.answerPace, undefined, { ref: false });
    onItsWay.delete(invitation);
    if (closing.aborted || invitation.status !== "active") return;
    invitation.delivery = invitation.email?.endsWith(".invalid") ? "failed" : "sent";
    messenger.changed();
  }

  function sendQueued({ invitations }: StoredPlan): void {
    for (const invitation of invitations) {
      if (invitation.delivery === "queued" && invitation.status === "active" && !onItsWay.has(invitation)) {
        void deliver(invitation);
      }
    }
  }

  storedPlans(messenger).values().forEach(sendQueued);
  return sendQueued;
}
