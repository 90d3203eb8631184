import { contactNameOf, type ContactsByUserId } from "./contactBook.ts";

/** A record of a person under the name that the user has given them; the very record where that changes nothing. */
export function withContactName<Person extends { user_id: string; display_name?: string }>(
  person: Person,
  contacts: ContactsByUserId,
): Person {
  const name = contactNameOf(contacts, person.user_id);
  return name && name !== person.display_name ? { ...person, display_name: name } : person;
}
