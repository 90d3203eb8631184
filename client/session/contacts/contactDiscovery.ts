import type { FoundUser } from "../../records/search.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** Looking for registered people by their phone numbers. */
export const contactDiscovery = defineSlice("contactDiscovery", "account", () => ({
  contactsInput: "",
  /** The lines of the input that are no phone numbers. */
  contactsErrors: [] as readonly string[],
  contactsResult: null as { matched_users?: FoundUser[]; matched_count?: number } | null,
}));
