import { hash } from "node:crypto";
import { personRecord, userById } from "../../accounts/users.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { listedSeats } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

type PersonalName = Pick<User, "firstName" | "lastName">;

/** A user's book holds the peers of their direct chats and whoever they gave a name of their own. */
export function contacts(messenger: Messenger): void {
  const { organisation } = messenger;
  const personalNames = messenger.keep("personalNames", () => new Map<string, Map<string, PersonalName>>());
  const namesOf = (user: User) => personalNames.get(user.id) ?? new Map<string, PersonalName>();

  const contactRecord = (user: User, contactId: string) => ({
    contact_user_id: contactId,
    ...personRecord({ ...userById(organisation, contactId), ...namesOf(user).get(contactId) }),
  });

  // Signing in loads the book before the terms are shown.
  messenger.routeBeforeTerms("GET /v1/contacts/book", ({ user }) => {
    const ids = new Set([...user.directChatIds.keys(), ...namesOf(user).keys()]);
    ids.delete(user.id);
    return { contacts: [...ids].map((id) => contactRecord(user, id)) };
  });

  messenger.route("PUT /v1/contacts/book/:user", ({ user, param, body }) => {
    const contact = userById(organisation, param("user"));
    const name = { firstName: body.text("first_name").trim(), lastName: body.text("last_name").trim() };
    if (!name.firstName && !name.lastName) throw new Refusal(400, "invalid_contact_name", "Введите имя контакта.");
    personalNames.set(user.id, namesOf(user).set(contact.id, name));
    return contactRecord(user, contact.id);
  });

  messenger.route("DELETE /v1/contacts/book/:user", ({ user, param }) => {
    namesOf(user).delete(param("user"));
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
      .filter(({ conversation }) => conversation.type === "group")
      .map((seat) => conversationRecord(organisation, seat)),
  }));
}
