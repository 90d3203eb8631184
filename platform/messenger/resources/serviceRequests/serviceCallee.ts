import { areBlocked } from "../../accounts/blocks.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { liveCalls, takesPart } from "../calls/storedCall.ts";
import { PRINTER } from "./sampleVisitedSpace.ts";
import { queueOf, type ServiceChat } from "./storedService.ts";

/** Whom a call from a service chat rings: an operator calls the client, a client the operator who can best take it. */
export function serviceCallee(messenger: Messenger, { service, members }: ServiceChat, caller: User): User {
  const { organisation, realtime } = messenger;
  const client = members.get(service.clientId)?.user;
  if (client && client !== caller) {
    if (!client.isGuest) return client;
    throw new Refusal(409, "client_unreachable", "Клиент пишет без учётной записи Велмо: позвонить ему нельзя.");
  }
  const team = queueOf(organisation.spaces.get(service.spaceId), service)?.queue.team_member_ids;
  const rank = ({ id }: User) =>
    (realtime.socketCount(id) > 0 || id === PRINTER.id ? 4 : 0) +
    (id === service.responsibleId ? 2 : 0) +
    (team?.includes(id) ? 1 : 0);
  const isFree = (user: User) =>
    !user.isVirtual && !areBlocked(user, caller) && !liveCalls(messenger).some((call) => takesPart(call, user.id));
  const [best] = [...members.values()]
    .map(({ user }) => user)
    .filter((user) => user !== caller && isFree(user))
    .sort((one, other) => rank(other) - rank(one));
  if (!best) throw new Refusal(409, "operators_busy", "Все операторы заняты. Напишите нам или позвоните позже.");
  return best;
}
