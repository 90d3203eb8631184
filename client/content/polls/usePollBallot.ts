import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { apiClosePoll, apiGetPoll, apiVotePoll } from "../../core/endpoints/polls.ts";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { PollBallot } from "./PollBallot.ts";
import { notifyPollsChanged, type PollNotice, subscribePollsChanged } from "./pollNotices.ts";

/** Serves the message that it was first given. A renewed token starts nothing afresh, so unsent picks outlive it. */
export function usePollBallot(message: Message) {
  const app = useApp();
  const conversationId = message.conversation_id;
  const [ballot] = useState(() => createBallot(app, message));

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
    };
  }, [app, ballot, conversationId]);

  return { ballot, ...useStore(ballot.store) };
}

function createBallot(app: AppRuntime, { id, conversation_id, poll }: Message): PollBallot {
  const token = () => currentLogin(app)?.accessToken ?? "";
  return new PollBallot(poll, {
    read: () => apiGetPoll(token(), conversation_id, id),
    vote: (vote) => apiVotePoll(token(), conversation_id, id, vote),
    close: () => apiClosePoll(token(), conversation_id, id),
    onChanged: (changed) => notifyPollsChanged(app, { poll_id: changed.id }),
  });
}
