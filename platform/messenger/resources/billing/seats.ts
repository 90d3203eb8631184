import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace, User } from "../../organisation.ts";
import { billableUsers, billingOf } from "./storedBilling.ts";
import { tariffById } from "./tariffs.ts";

const waitingLists = (messenger: Messenger) => messenger.keep("waitingMembers", () => new Map<string, string[]>());

/** Those who join once they are paid for, and what they cost until the end of the period. */
export function waitingMembers(messenger: Messenger, space: StoredSpace) {
  const userIds = waitingLists(messenger).get(space.id) ?? [];
  const { tariffId } = billingOf(messenger, space);
  return { userIds, price: userIds.length * tariffById(tariffId).price_per_user_month_kopecks };
}

export function endWaiting(messenger: Messenger, space: StoredSpace, users: readonly User[]): void {
  const { userIds } = waitingMembers(messenger, space);
  waitingLists(messenger).set(
    space.id,
    userIds.filter((id) => !users.some((user) => user.id === id)),
  );
}

/** Refuses people for whom the tariff has no place, or who are not paid for yet: those it keeps waiting. */
export function requireSeats(messenger: Messenger, space: StoredSpace, users: readonly User[]): void {
  const newcomers = users.filter(({ id, isVirtual }) => !isVirtual && !space.roles.has(id));
  if (newcomers.length === 0) return;
  const { tariffId, isTrial, seats } = billingOf(messenger, space);
  const { max_users: limit, name } = tariffById(tariffId);
  const count = billableUsers(messenger, space) + newcomers.length;
  if (limit > 0 && count > limit) {
    const text = `На тарифе «${name}» в пространстве может быть не больше ${limit} участников. Выберите тариф выше.`;
    throw new Refusal(409, "tariff_user_limit_exceeded", text);
  }
  if (isTrial || count <= seats) return;
  const { userIds } = waitingMembers(messenger, space);
  waitingLists(messenger).set(space.id, [...new Set([...userIds, ...newcomers.map(({ id }) => id)])]);
  throw new Refusal(402, "member_add_payment_required", "Для добавления участников нужна оплата.");
}
