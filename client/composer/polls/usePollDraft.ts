import { useState } from "react";
import { asList, asRecord, asText, isInteger } from "../../../shared/untrusted.ts";
import { outbox } from "../../conversations/sending/outbox.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { readStoredJson, writeStored } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { emptyPollDraft, POLL_LIMITS, type PollDraft } from "./pollDraftRules.ts";

export interface StoredPollDraft {
  readonly draft: PollDraft;
  /** Of the first try to send it, and of all others, so that no repetition makes a second poll. */
  readonly requestId: string;
  /** The server may have this very draft under that id, so it no longer changes until its copy in the chat is deleted. */
  readonly attempted: boolean;
}

/** The draft under a storage key. It is written at once, and again after every change. */
export function usePollDraft(storageKey: string) {
  const app = useApp();
  const [{ stored, isSaved }, setHeld] = useState(() => save(storageKey, readPollDraft(app, storageKey)));
  const update = (change: Partial<StoredPollDraft>) => setHeld(save(storageKey, { ...stored, ...change }));
  return {
    ...stored,
    isUnsaved: !isSaved,
    change: (draft: PollDraft) => update({ draft }),
    /** Gives the id to send it under. Another tab may be writing a poll of its own from the same beginning. */
    freeze(): string {
      const requestId = stored.attempted ? stored.requestId : newClientRequestId();
      update({ attempted: true, requestId });
      return requestId;
    },
  };
}

function save(storageKey: string, stored: StoredPollDraft) {
  return { stored, isSaved: writeStored(storageKey, JSON.stringify(stored)) };
}

function readPollDraft(app: AppRuntime, storageKey: string): StoredPollDraft {
  const stored = asRecord(readStoredJson(storageKey));
  const { question, options, anonymous, multiple_answers, quiz, correct_option_index, explanation } = asRecord(
    stored.draft,
  );
  if (asList(options).length < POLL_LIMITS.fewestOptions) {
    return { draft: emptyPollDraft(), requestId: "", attempted: false };
  }
  const requestId = asText(stored.requestId);
  return {
    draft: {
      question: asText(question),
      options: asList(options).map(asText),
      anonymous: anonymous !== false,
      multiple_answers: multiple_answers === true,
      quiz: quiz === true,
      correct_option_index: isInteger(correct_option_index) ? correct_option_index : undefined,
      explanation: asText(explanation) || undefined,
    },
    requestId,
    attempted: stored.attempted === true && app.resource(outbox).get(requestId) !== undefined,
  };
}
