import type { InviteSummary } from "../../records/account.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { FoundUser } from "../../records/search.ts";
import type { Contact } from "../../records/user.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { route } from "./wire.ts";

/** Gives the contact a name that only this user sees. */
export function apiRenameContact(token: string, userId: string, name: { firstName: string; lastName: string }) {
  const body = { first_name: name.firstName, last_name: name.lastName };
  return apiRequest<Contact>(route`/v1/contacts/book/${userId}`, { method: "PUT", token, body });
}

export function apiDeleteContact(token: string, userId: string) {
  return apiRequest(route`/v1/contacts/book/${userId}`, { method: "DELETE", token });
}

export function apiDiscoverContacts(token: string, request: { consent: boolean; phoneHashes: readonly string[] }) {
  return apiRequest<{ matched_users?: FoundUser[]; matched_count?: number }>("/v1/contacts/discover", {
    method: "POST",
    token,
    body: { consent: request.consent, phone_hashes: request.phoneHashes },
  });
}

export function apiListSharedGroups(token: string, userId: string) {
  return apiRequest<{ groups?: ConversationSummary[] }>(route`/v1/contacts/shared-groups/${userId}`, { token });
}

export function apiCreateInvite(token: string) {
  return apiRequest("/v1/invites", { method: "POST", token });
}

export function apiListContacts(token: string) {
  return apiRequest<{ contacts?: Contact[] }>("/v1/contacts/book", { token });
}

export function apiListInvites(token: string, signal?: AbortSignal) {
  return dedupedGet<InviteSummary>("/v1/invites", { token, signal });
}
