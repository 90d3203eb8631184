import type { Contact } from "../../records/user.ts";
import { defineSlice } from "../../runtime/slice.ts";

export type ContactsByUserId = Readonly<Record<string, Contact | undefined>>;

export const contactBook = defineSlice("contactBook", "account", () => ({
  contactsByUserId: {} as ContactsByUserId,
  /** False before the first load and after a failed one. */
  loaded: false,
}));

/** The name that the user has given to someone, or the empty text. */
export function contactNameOf(contactsByUserId: ContactsByUserId, userId: string | null | undefined): string {
  return (userId && contactsByUserId[userId]?.display_name) || "";
}
