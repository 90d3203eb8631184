import { hash } from "node:crypto";
import { nameFor, personRecord, userById } from "../../accounts/users.ts";
import { tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { findSeat, listedSeats } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

const LONGEST_NAME = 64;

/** A user's book holds the peers of their direct chats and whoever they gave a name of their own. */
export function contacts(messenger: Messenger): void {
  const { organisation } = messenger;

  /** The two parts of the name are there only when the user has given it. */
  function contactRecord(user: User, contactId: string) {
    const contact = userById(organisation, contactId);
    const given = user.personalNames?.get(contactId);
    return {
      ...personRecord(contact),
      contact_user_id: contactId,
      display_name: nameFor(user, contact),
      first_name: given?.firstName,
      last_name: given?.lastName,
    };
  }

  /** The direct chat bears the name, and by its new title the user's other devices know to read the book again. */
  function tellOwnDevices(user: User, contactId: string) {
    const seat = findSeat(organisation, user.directChatIds.get(contactId) ?? "", user.id);
    if (seat?.member.listed) tellConversation(messenger, seat);
  }

  // Signing in loads the book before the terms are shown.
  messenger.routeBeforeTerms("GET /v1/contacts/book", ({ user }) => {
    const ids = new Set([...user.directChatIds.keys(), ...(user.personalNames?.keys() ?? [])]);
    ids.delete(user.id);
    return { contacts: [...ids].map((id) => contactRecord(user, id)) };
  });

  messenger.route("PUT /v1/contacts/book/:user", ({ user, param, body }) => {
    const contact = userById(organisation, param("user"));
    const name = { firstName: body.text("first_name").trim(), lastName: body.text("last_name").trim() };
    if (!name.firstName && !name.lastName) throw new Refusal(400, "invalid_contact_name", "Введите имя контакта.");
    if (Math.max(name.firstName.length, name.lastName.length) > LONGEST_NAME) {
      throw new Refusal(400, "invalid_contact_name", `Сократите имя и фамилию до ${LONGEST_NAME} символов.`);
    }
    (user.personalNames ??= new Map()).set(contact.id, name);
    tellOwnDevices(user, contact.id);
    return contactRecord(user, contact.id);
  });

  messenger.route("DELETE /v1/contacts/book/:user", ({ user, param }) => {
    if (user.personalNames?.delete(param("user"))) tellOwnDevices(user, param("user"));
  });

  messenger.route("POST /v1/contacts/discover", ({ user, body }) => {
    if (!body.flag("consent")) throw new Refusal(400, "consent_required", "Подтвердите согласие на поиск контактов.");
    const hashes = new Set(body.texts("phone_hashes"));
    const matches = [...organisation.users.values()].filter(
      (other) => other !== user && other.phone && hashes.has(hash("sha256", other.phone)),
    );
    return { matched_users: matches.map(personRecord), matched_count: matches.length };
  });

  messenger.route("GET /v1/contacts/shared-groups/:user", ({ user, param }) => ({
    groups: listedSeats(organisation, user, userById(organisation, param("user")).conversationIds)
      .filter(({ conversation }) => conversation.type === "group" && !conversation.discussion)
      .map((seat) => conversationRecord(organisation, seat)),
  }));
}
