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
  /** The same from the first opening until a send succeeds, so that no repetition makes a second poll. */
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
    freeze: () => update({ attempted: true }),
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
    return { draft: emptyPollDraft(), requestId: newClientRequestId(), attempted: false };
  }
  const requestId = asText(stored.requestId);
  const wasTried = stored.attempted === true;
  // Whoever has deleted its failed copy in the chat writes another poll.
  const attempted = wasTried && app.resource(outbox).get(requestId) !== undefined;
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
    requestId: (attempted === wasTried && requestId) || newClientRequestId(),
    attempted,
  };
}
