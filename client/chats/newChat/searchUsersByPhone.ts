import { apiDiscoverContacts } from "../../core/endpoints/contacts.ts";
import type { FoundUser } from "../../records/search.ts";
import { hashPhoneNumberList } from "./hashPhoneNumberList.ts";

/** Asks nothing for a text that is no phone number. */
export async function searchUsersByPhone(token: string, text: string): Promise<FoundUser[]> {
  const { hashes } = await hashPhoneNumberList(text);
  if (hashes.length === 0) return [];
  return (await apiDiscoverContacts(token, { consent: true, phoneHashes: hashes })).matched_users ?? [];
}
