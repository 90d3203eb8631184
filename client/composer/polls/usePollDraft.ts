import { useState } from "react";
import { asList, asRecord, asText, isInteger } from "../../../shared/untrusted.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { readStoredJson, writeStored } from "../../core/storage/webStorage.ts";
import { emptyPollDraft, POLL_LIMITS, type PollDraft } from "./pollDraftRules.ts";

export interface StoredPollDraft {
  readonly draft: PollDraft;
  /** The same from the first opening until a send succeeds, so that no repetition makes a second poll. */
  readonly requestId: string;
  /** The server may have this very draft under that id, so it no longer changes. */
  readonly attempted: boolean;
}

/** The draft under a storage key. It is written at once, and again after every change. */
export function usePollDraft(storageKey: string) {
  const [{ stored, isSaved }, setHeld] = useState(() => save(storageKey, readPollDraft(storageKey)));
  const update = (change: Partial<StoredPollDraft>) => setHeld(save(storageKey, { ...stored, ...change }));
  return {
    ...stored,
    isUnsaved: !isSaved,
    change: (draft: PollDraft) => update({ draft }),
    freeze: () => update({ attempted: true }),
  };
}

function save(storageKey: string, stored: StoredPollDraft) {
  return { stored, isSaved: writeStored(storageKey, JSON.stringify(stored)) };
}

function readPollDraft(storageKey: string): StoredPollDraft {
  const stored = asRecord(readStoredJson(storageKey));
  const { question, options, anonymous, multiple_answers, quiz, correct_option_index, explanation } = asRecord(
    stored.draft,
  );
  if (asList(options).length < POLL_LIMITS.fewestOptions) {
    return { draft: emptyPollDraft(), requestId: newClientRequestId(), attempted: false };
  }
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
    requestId: asText(stored.requestId) || newClientRequestId(),
    attempted: stored.attempted === true,
  };
}
