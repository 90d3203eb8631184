/*
 * Reads, closes and lists polls and casts votes, addressing a single poll through the message that
 * holds it. Calls that answer with one Poll end in usablePoll, which throws when the answer cannot
 * be read. The two list calls instead pass their records through soundVoters or soundMessages and
 * keep the other fields of the page, such as the cursor.
 */
import type { Message } from "../../records/message.ts";
import type { Poll, PollVoter } from "../../records/poll.ts";
import { soundMessages, soundPoll, soundVoters } from "../../records/soundRecords.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { messagePath, query, route } from "./wire.ts";

/**
 * Sent as the request body without renaming, hence the snake_case keys.
 */
export interface PollVote {
  /** An empty list takes the vote back. */
  option_ids: readonly string[];
  client_request_id: string;
  expected_ballot_revision: number;
}

export function apiGetPoll(token: string, conversationId: string, messageId: string) {
  return apiRequest<Poll>(`${messagePath(conversationId, messageId)}/poll`, { token }).then(usablePoll);
}

export function apiVotePoll(token: string, conversationId: string, messageId: string, vote: PollVote) {
  const path = `${messagePath(conversationId, messageId)}/poll/vote`;
  return apiRequest<Poll>(path, { method: "PUT", token, body: vote }).then(usablePoll);
}

export function apiClosePoll(token: string, conversationId: string, messageId: string) {
  return apiRequest<Poll>(`${messagePath(conversationId, messageId)}/poll/close`, { method: "POST", token }).then(
    usablePoll,
  );
}

export async function apiListPollVoters(
  token: string,
  conversationId: string,
  messageId: string,
  optionId = "",
  cursor = "",
) {
  const path = `${messagePath(conversationId, messageId)}/poll/voters${query({ option_id: optionId, cursor })}`;
  const page = await apiRequest<{ voters?: PollVoter[]; next_cursor?: string }>(path, { token });
  // The page itself may be missing: the spread and the optional chaining both accept null and
  // undefined.
  return { ...page, voters: soundVoters(page?.voters) };
}

export async function apiListPolls(token: string, conversationId: string, status = "", cursor = "", limit = 50) {
  // The answer holds whole messages, not bare polls, so it goes through soundMessages and not
  // through usablePoll.
  const path = route`/v1/conversations/${conversationId}/polls` + query({ status, cursor, limit });
  const page = await apiRequest<{ messages?: Message[]; next_cursor?: string; total_count?: number }>(path, { token });
  return { ...page, messages: soundMessages(page?.messages) };
}

function usablePoll(answer: Poll): Poll {
  const poll = soundPoll(answer);
  // Makes the promise of the calling function reject, so that reading, voting and closing never
  // resolve without a poll.
  if (!poll) throw new Error("Не удалось прочитать опрос. Попробуйте ещё раз.");
  return poll;
}
