import type { FoundUser } from "../../records/search.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

interface FoundPeople {
  readonly matched_users?: FoundUser[];
  readonly matched_count?: number;
  /** How many numbers of others were given, mistyped ones included. */
  readonly asked_count: number;
}

/** Registered people who were found by their phone numbers. */
export const contactDiscovery = defineSlice("contactDiscovery", "account", () => ({
  contactsResult: null as FoundPeople | null,
}));

export function storeFoundPeople(app: AppRuntime, contactsResult: FoundPeople): void {
  app.slice(contactDiscovery).set({ contactsResult });
}
