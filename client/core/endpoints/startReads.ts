// The one or two reads that a start needs of a subject. They stand apart from their subjects' other endpoints, which
// the first load would otherwise carry along.
import type { InviteSummary } from "../../records/account.ts";
import type { CallHistoryEntry } from "../../records/call.ts";
import type { ConversationSummary, MemberPage } from "../../records/conversation.ts";
import type { GroupDetails } from "../../records/conversationDetails.ts";
import type { PersonalFolder, SpaceFolder } from "../../records/folder.ts";
import type { ConversationMemo } from "../../records/memo.ts";
import type { UserBlock } from "../../records/moderation.ts";
import type { TermsPolicy } from "../../records/session.ts";
import type { Space } from "../../records/space.ts";
import type { Contact } from "../../records/user.ts";
import { dedupedGet } from "../coalescing/InFlightReads.ts";
import { laneRequest } from "../coalescing/RefreshLane.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import type { ConferenceList } from "./conferences.ts";
import { formQuery, NO_CACHE, query, route } from "./wire.ts";

export function apiListCalls(token: string, signal?: AbortSignal) {
  return dedupedGet<{ calls?: CallHistoryEntry[] }>("/v1/calls", { token, signal });
}

export function apiListConferences(token: string) {
  return dedupedGet<ConferenceList>("/v1/conferences", { token });
}

export function apiGetMemo(token: string, conversationId: string) {
  return apiRequest<ConversationMemo>(route`/v1/conversations/${conversationId}/memo`, { token });
}

export function apiGetGroup(token: string, conversationId: string, signal?: AbortSignal) {
  return laneRequest<GroupDetails>(route`/v1/conversations/${conversationId}/group`, { token, signal });
}

export function apiListPublicChannels(token: string, signal?: AbortSignal) {
  return dedupedGet<{ channels?: ConversationSummary[] }>("/v1/channels/public", { token, signal });
}

export function apiListConversationMembers(
  token: string,
  conversationId: string,
  options: { limit?: number; query?: string; cursor?: string; controllerKey?: string } = {},
) {
  const search = formQuery({
    limit: options.limit ?? 50,
    q: options.query?.trim(),
    cursor: options.cursor?.trim(),
    controller_key: options.controllerKey?.trim(),
  });
  return apiRequest<MemberPage>(route`/v1/conversations/${conversationId}/members` + search, { token });
}

export function apiListUserBlocks(token: string, cursor?: string) {
  const path = `/v1/user-blocks${query({ cursor: cursor || undefined })}`;
  return apiRequest<{ blocks?: UserBlock[]; next_cursor?: string }>(path, { token });
}

export function apiListFolders(token: string, signal?: AbortSignal) {
  return dedupedGet<{ folders?: PersonalFolder[] }>("/v1/folders", { token, signal });
}

export function apiListSpaces(token: string, signal?: AbortSignal) {
  return dedupedGet<{ spaces?: Space[] }>("/v1/spaces", { token, signal });
}

/** With a scope, the list holds the folders that the user manages instead of those that the user sees. */
export function apiListSpaceFolders(
  token: string,
  spaceId: string,
  { scope, fresh, signal }: { scope?: string; fresh?: boolean; signal?: AbortSignal } = {},
) {
  const path = route`/v1/spaces/${spaceId}/folders` + query({ scope: scope ? "manageable" : undefined });
  return apiRequest<{ folders?: SpaceFolder[] }>(path, { token, headers: fresh ? NO_CACHE : undefined, signal });
}

export function apiListContacts(token: string) {
  return apiRequest<{ contacts?: Contact[] }>("/v1/contacts/book", { token });
}

export function apiListInvites(token: string, signal?: AbortSignal) {
  return dedupedGet<InviteSummary>("/v1/invites", { token, signal });
}

export function apiGetCurrentPolicies(token: string) {
  return apiRequest<TermsPolicy>("/v1/policies/current", { token });
}
