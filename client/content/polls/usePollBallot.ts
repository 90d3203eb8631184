import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { apiClosePoll, apiGetPoll, apiVotePoll } from "../../core/endpoints/polls.ts";
import type { FailureTeller } from "../../core/requests/useFormRequest.ts";
import { useTellFailure } from "../../frame/forms/useTellFailure.ts";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { type BallotState, PollBallot } from "./PollBallot.ts";
import { notifyPollsChanged, type PollNotice, subscribePollsChanged } from "./pollNotices.ts";

/** By message, as its card was left: picks that were not sent wait there for whoever looks elsewhere first. */
const leftBallots = defineResource("leftBallots", "account", () => new Map<string, BallotState>());

/** Serves the message that it was first given. A renewed token starts nothing afresh, so unsent picks outlive it. */
export function usePollBallot(message: Message) {
  const app = useApp();
  const { id, conversation_id: conversationId } = message;
  const page = useTellFailure();
  // This account's: another tab may have brought the next one by the time the card goes.
  const [left] = useState(() => app.resource(leftBallots));
  const [ballot] = useState(() => createBallot(app, message, left.get(id), page));

  useEffect(() => {
    const shown = new AbortController();
    function readIfConcerned({ conversation_id, poll_id }: PollNotice) {
      const isAboutThis = poll_id ? poll_id === ballot.store.getState().poll?.id : !conversation_id;
      if (isAboutThis || conversation_id === conversationId) void ballot.read();
    }
    subscribePollsChanged(app, readIfConcerned, shown.signal);
    void ballot.read();
    return () => {
      shown.abort();
      ballot.stop();
      left.set(id, ballot.store.getState());
    };
  }, [app, ballot, left, id, conversationId]);

  return { ballot, ...useStore(ballot.store) };
}

function createBallot(
  app: AppRuntime,
  { id, conversation_id, poll }: Message,
  left: BallotState | undefined,
  page: FailureTeller,
): PollBallot {
  const token = () => currentLogin(app)?.accessToken ?? "";
  const told = (error: unknown) => {
    page.tellFailure(error, "Не удалось сохранить голос");
    throw error;
  };
  const ballot = new PollBallot(poll, {
    read: () => apiGetPoll(token(), conversation_id, id),
    vote(vote) {
      page.dropFailure();
      return apiVotePoll(token(), conversation_id, id, vote).catch(told);
    },
    close: () => apiClosePoll(token(), conversation_id, id),
    onChanged: (changed) => notifyPollsChanged(app, { poll_id: changed.id }),
  });
  // What others have voted meanwhile leaves the picks alone.
  if (left?.poll && left.poll.ballot_revision >= (poll?.ballot_revision ?? 0)) {
    const { selection } = left;
    ballot.store.setState({ selection, poll: left.poll.revision >= (poll?.revision ?? 0) ? left.poll : poll });
  }
  return ballot;
}
