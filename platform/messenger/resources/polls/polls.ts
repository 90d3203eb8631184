/*
 * Serves the polls that sit inside messages: reading one, voting, closing, paging through its
 * voters and listing those of a chat. The routes for a single poll start from pollOf, which finds
 * the caller's seat and the message, so the record and its rights are the caller's own. Votes and
 * closing change the shared StoredPoll, raise its revision and are then announced in the
 * conversations that hold it. A newly posted poll also sets off a background loop in which made-up
 * colleagues vote one after another.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { displayName, userById } from "../../accounts/users.ts";
import { audience } from "../../chats/announcements.ts";
import { findMessage, messagesBefore, visibleMessage } from "../../chats/history.ts";
import { callerSeat, requireRight } from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { Refusal } from "../../http/replies.ts";
import { pageLimit, type SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredPoll } from "../../organisation.ts";
import { isMadeUpAndAway } from "../../sample/playedPeople.ts";
import { castBallot, pollRecord } from "./storedPoll.ts";

const VOTERS_PAGE = 20;
const COLLEAGUE_PAUSE_MS = 2500;

export function polls(messenger: Messenger): void {
  const { organisation, realtime, settings } = messenger;

  function pollOf(request: SignedRequest) {
    const seat = callerSeat(organisation, request);
    const { poll } = visibleMessage(organisation, seat, request.param("message"));
    if (!poll) throw new Refusal(404, "poll_not_found", "Опрос не найден.");
    return { seat, poll, record: pollRecord(seat, poll) };
  }

  /** Says only that it changed: what a poll shows depends on who reads it. */
  function announcePoll({ id, revision, conversationIds }: StoredPoll): void {
    // A forwarded poll lives in several conversations, so each audience gets an event with its own
    // conversation id. Ids that no longer lead to a conversation drop out through the empty array.
    for (const conversation of conversationIds.flatMap((chatId) => organisation.conversations.get(chatId) ?? [])) {
      const event = { type: "poll.updated", conversation_id: conversation.id, payload: { poll_id: id, revision } };
      for (const { member } of audience(messenger, conversation)) realtime.publish(member.user.id, event);
    }
  }

  // The list of colleagues is fixed when the poll is posted, but whether each may still vote is
  // decided at their turn, after the pause.
  async function letColleaguesVote(conversation: Conversation, poll: StoredPoll): Promise<void> {
    const colleagues = [...conversation.members.values()].filter(({ user }) => isMadeUpAndAway(messenger, user));
    for (const [turn, member] of colleagues.entries()) {
      // With ref off, a waiting vote does not keep the process alive.
      await sleep(COLLEAGUE_PAUSE_MS * settings.answerPace, undefined, { ref: false });
      const { user } = member;
      // Squaring the turn spreads the votes unevenly but predictably: with three options, turns 0
      // to 4 pick positions 0, 1, 1, 0, 1.
      const option = poll.options[(turn * turn) % poll.options.length];
      // Checked after the pause because things may have changed meanwhile: the colleague may have
      // voted or ceased to be away, or the poll may have closed.
      const isDue = isMadeUpAndAway(messenger, user) && user.id !== poll.authorId && !poll.ballots.has(user.id);
      if (!option || !isDue || poll.closed) continue;
      castBallot(poll, user.id, [option.id]);
      announcePoll(poll);
      messenger.changed();
    }
  }

  messenger.route("GET /v1/conversations/:id/messages/:message/poll", (request) => pollOf(request).record);

  messenger.route("PUT /v1/conversations/:id/messages/:message/poll/vote", (request) => {
    const { seat, poll, record } = pollOf(request);
    const { body, user } = request;
    const requestId = body.text("client_request_id");
    // A repeat of the request that made the current ballot gets the present record. This comes
    // before the refusals, or a repeated quiz answer would fail as already given.
    if (requestId && requestId === poll.ballots.get(user.id)?.requestId) return record;
    if (poll.closed) throw new Refusal(409, "poll_closed", "Опрос уже завершён.");
    // Closed polls are refused above, so can_vote is false here just for a quiz that the caller
    // wrote or has answered.
    if (!record.can_vote) throw new Refusal(409, "quiz_answered", "Ответ в тесте изменить нельзя.");
    // The revision is 0 before the first ballot. A device that still expects 1 after another has
    // raised it to 2 is refused instead of overwriting that choice.
    if (body.number("expected_ballot_revision") !== record.ballot_revision) {
      throw new Refusal(409, "ballot_conflict", "Ваш голос изменён на другом устройстве. Проверьте выбор.");
    }
    // Repeated ids count once, so the same option sent twice passes in a single-answer poll. An
    // empty list passes too and withdraws the vote.
    const optionIds = [...new Set(body.texts("option_ids"))];
    const areKnown = optionIds.every((optionId) => poll.options.some(({ id }) => id === optionId));
    if (!areKnown || (optionIds.length > 1 && !poll.multipleAnswers)) {
      throw new Refusal(400, "invalid_ballot", "Так ответить на этот опрос нельзя.");
    }
    castBallot(poll, user.id, optionIds, requestId);
    announcePoll(poll);
    // The record from pollOf predates the vote, so a new one is built.
    return pollRecord(seat, poll);
  });

  messenger.route("POST /v1/conversations/:id/messages/:message/poll/close", (request) => {
    const { seat, poll, record } = pollOf(request);
    // Must precede the check of rights: can_close is false once a poll is closed, and a second
    // closing would be refused instead of answered.
    if (poll.closed) return record;
    requireRight(Boolean(record.can_close));
    poll.closed = true;
    poll.revision += 1;
    announcePoll(poll);
    return pollRecord(seat, poll);
  });

  messenger.route("GET /v1/conversations/:id/messages/:message/poll/voters", (request) => {
    const { poll, record } = pollOf(request);
    requireRight(!poll.anonymous && Boolean(record.results_visible));
    // Without an option, everyone with a non-empty ballot is listed; withdrawn votes stay out.
    const optionId = request.query.get("option_id") ?? "";
    const after = request.query.get("cursor") ?? "";
    // In the order of ids, so that a vote between two pages repeats nobody and hides nobody.
    const ids = [...poll.ballots]
      .filter(([id, { optionIds }]) => id > after && (optionId ? optionIds.includes(optionId) : optionIds.length > 0))
      .map(([id]) => id)
      .sort();
    // With 45 voters and a limit of 20, the pages hold 20, 20 and 5, and the last has an empty
    // cursor.
    const page = ids.slice(0, pageLimit(request.query, VOTERS_PAGE));
    return {
      voters: page.map((id) => ({ user_id: id, display_name: displayName(userById(organisation, id)) })),
      next_cursor: page.length < ids.length ? page.at(-1) : "",
    };
  });

  messenger.route("GET /v1/conversations/:id/polls", (request) => {
    const seat = callerSeat(organisation, request);
    // "closed" selects closed polls, any other non-empty value the open ones, and no value both.
    const status = request.query.get("status");
    const found = messagesBefore(seat)
      .filter(({ poll }) => poll && (!status || poll.closed === (status === "closed")))
      .toArray();
    // A cursor that leads to no message counts as Infinity, which starts from the first page.
    const before = findMessage(organisation, seat, request.query.get("cursor") ?? "")?.createdAt ?? Infinity;
    const rest = found.filter(({ createdAt }) => createdAt < before);
    const page = rest.slice(0, pageLimit(request.query, 50));
    return {
      messages: page.map((message) => messageRecord(organisation, seat, message)),
      next_cursor: page.length < rest.length ? page.at(-1)?.id : "",
      total_count: found.length,
    };
  });

  // Not awaited, so posting does not wait for the votes.
  messenger.happenings.on("posted", (conversation, { poll }) => {
    if (poll) void letColleaguesVote(conversation, poll);
  });
}
