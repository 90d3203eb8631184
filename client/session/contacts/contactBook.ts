import type { Contact } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export type ContactsByUserId = Readonly<Record<string, Contact | undefined>>;

export const contactBook = defineSlice("contactBook", "account", () => ({
  contactsByUserId: {} as ContactsByUserId,
  /** False before the first load and after a failed one. */
  loaded: false,
}));

/** Without a contact, the person has no name of the user's own any more. */
export function storeContact(app: AppRuntime, userId: string, contact?: Contact): void {
  const { [userId]: _former, ...others } = app.slice(contactBook).get().contactsByUserId;
  app.slice(contactBook).set({ contactsByUserId: contact ? { ...others, [userId]: contact } : others });
}

/** They are read again with the next connection. */
export function expectContacts(app: AppRuntime): void {
  app.slice(contactBook).set({ loaded: false });
}

/** The name that the user has given to someone, or the empty text. */
export function contactNameOf(contactsByUserId: ContactsByUserId, userId: string | null | undefined): string {
  return (userId && contactsByUserId[userId]?.display_name) || "";
}
