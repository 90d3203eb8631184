import type { Message } from "../../records/message.ts";
import type { Poll, PollVoter } from "../../records/poll.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { messagePath, query, route } from "./wire.ts";

export interface PollVote {
  /** An empty list takes the vote back. */
  option_ids: readonly string[];
  client_request_id: string;
  expected_ballot_revision: number;
}

export function apiGetPoll(token: string, conversationId: string, messageId: string) {
  return apiRequest<Poll>(`${messagePath(conversationId, messageId)}/poll`, { token });
}

export function apiVotePoll(token: string, conversationId: string, messageId: string, vote: PollVote) {
  return apiRequest<Poll>(`${messagePath(conversationId, messageId)}/poll/vote`, { method: "PUT", token, body: vote });
}

export function apiClosePoll(token: string, conversationId: string, messageId: string) {
  return apiRequest<Poll>(`${messagePath(conversationId, messageId)}/poll/close`, { method: "POST", token });
}

export function apiListPollVoters(
  token: string,
  conversationId: string,
  messageId: string,
  optionId = "",
  cursor = "",
) {
  const path = `${messagePath(conversationId, messageId)}/poll/voters${query({ option_id: optionId, cursor })}`;
  return apiRequest<{ voters?: PollVoter[]; next_cursor?: string }>(path, { token });
}

export function apiListPolls(token: string, conversationId: string, status = "", cursor = "", limit = 50) {
  const path = route`/v1/conversations/${conversationId}/polls` + query({ status, cursor, limit });
  return apiRequest<{ messages?: Message[]; next_cursor?: string; total_count?: number }>(path, { token });
}
