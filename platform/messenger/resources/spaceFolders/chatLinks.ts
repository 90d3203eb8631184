import { randomUUID } from "node:crypto";
import type { PinState } from "../../../../client/records/conversation.ts";
import { userById } from "../../accounts/users.ts";
import { peerOf, requireRight, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation, StoredSpace, User } from "../../organisation.ts";
import { canManageAgent, isAgent, isAgentActive } from "../agents/storedAgent.ts";
import { callerSpace, isSpaceManager, tellSpace } from "../spaces/spaceRules.ts";
import { linkRecord, visibleLinks } from "./linkRecord.ts";
import { seesLink, type SpaceLink } from "./storedFolders.ts";

const LINKS_CHANGED = "space.chat_links.updated";

/** A direct chat put into a space: the others get a way to the same person, never the messages. */
export function chatLinks(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("POST /v1/spaces/:id/chat-links", (request) => {
    const { user, body } = request;
    const space = callerSpace(organisation, request);
    const peer = peerOf(seatIn(organisation, body.text("conversation_id"), user.id))?.user;
    if (!peer || peer.isGuest) {
      throw new Refusal(400, "invalid_conversation_type", "В пространство добавляются только личные чаты.");
    }
    if (peer.agent) linkableAgent(organisation, space, peer.id, user);
    const link = addLink(space, peer, user);
    link.hiddenFromSpace = false;
    tellSpace(messenger, space, LINKS_CHANGED);
    return { conversation: linkRecord(organisation, user, { space, link }) };
  });

  messenger.route("DELETE /v1/spaces/:id/chat-links/:link", (request) => {
    const { user, param } = request;
    const space = callerSpace(organisation, request);
    const link = callerLink(space, param("link"), user);
    requireRight(link.addedById === user.id || isSpaceManager(space, user.id));
    removeLink(space, link);
    tellSpace(messenger, space, LINKS_CHANGED);
  });
}

/** A space has one link for each target. A new one shows nowhere yet. */
export function addLink(space: StoredSpace, target: User, addedBy: User): SpaceLink {
  const held = space.links?.find(({ targetUserId }) => targetUserId === target.id);
  if (held) return held;
  const link = { id: randomUUID(), targetUserId: target.id, addedById: addedBy.id, hiddenFromSpace: true, pins: [] };
  space.links = [...(space.links ?? []), link];
  return link;
}

export function removeLink(space: StoredSpace, link: SpaceLink): void {
  space.links = space.links?.filter((other) => other !== link);
  for (const folder of space.folders) folder.linkIds = folder.linkIds?.filter((id) => id !== link.id);
}

export function callerLink(space: StoredSpace, linkId: string, user: User): SpaceLink {
  const link = space.links?.find(({ id }) => id === linkId);
  if (link && seesLink(space, link, user.id)) return link;
  throw new Refusal(404, "space_link_not_found", "Этого чата уже нет в пространстве.");
}

/** A link opens a private agent to others, which only those who manage the agent may do. */
export function linkableAgent(organisation: Organisation, space: StoredSpace, agentId: string, user: User): User {
  const found = userById(organisation, agentId);
  const isHere = found.agent?.spaceId === space.id || found.agent?.visibility === "global_public";
  if (!isAgent(found) || !isHere || !isAgentActive(found)) {
    throw new Refusal(404, "virtual_user_not_found", "AI-агент не найден в этом пространстве или отключён.");
  }
  requireRight(found.agent.visibility !== "private" || canManageAgent(organisation, user, found));
  return found;
}

export function pinLink(messenger: Messenger, user: User, linkId: string, pin: PinState): void {
  const placed = visibleLinks(messenger.organisation, user).find(({ link }) => link.id === linkId);
  if (!placed) throw new Refusal(404, "space_link_not_found", "Этого чата уже нет в пространстве.");
  const { space, link } = placed;
  const ownerId = pin.pin_kind === "personal" ? user.id : undefined;
  requireRight(Boolean(ownerId) || isSpaceManager(space, user.id));
  const others = link.pins.filter((held) => held.ownerId !== ownerId || held.pin.scope_id !== pin.scope_id);
  link.pins = [...others, { ownerId, pin }];
  tellSpace(messenger, space, LINKS_CHANGED);
}

/** False when no link has this pin. */
export function unpinLink(messenger: Messenger, user: User, pinId: string): boolean {
  for (const { space, link } of visibleLinks(messenger.organisation, user)) {
    const held = link.pins.find(({ pin }) => pin.id === pinId);
    if (!held) continue;
    requireRight(held.ownerId ? held.ownerId === user.id : isSpaceManager(space, user.id));
    link.pins = link.pins.filter((other) => other !== held);
    tellSpace(messenger, space, LINKS_CHANGED);
    return true;
  }
  return false;
}
