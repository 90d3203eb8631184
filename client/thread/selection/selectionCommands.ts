import { canChangeMemo } from "../../chats/memo/memoRules.ts";
import { isMemoAvailable } from "../../chats/memo/memoState.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import { ChecklistGlyph, DecisionGlyph, InfoCircleGlyph } from "../../look/icons/glyphs.ts";
import type { MemoEnrichTarget } from "../../records/memo.ts";
import { moveToDiscussion } from "../discussion/discussionCommands.ts";
import { messageCopyText } from "../menu/messageFacts.ts";
import { forwardSelection } from "../forwarding/forwardCommands.ts";
import type { SelectionCommand } from "./selectionFacts.ts";

const noteFact = noteAs("fact", "Факт", InfoCircleGlyph);
const noteDecision = noteAs("decision", "Решение", DecisionGlyph);
const notePlan = noteAs("plan", "План", ChecklistGlyph);

function noteAs(target: MemoEnrichTarget, label: string, icon: Glyph): SelectionCommand {
  return {
    icon,
    label: () => label,
    isOffered: ({ activeConversation }) => canChangeMemo(activeConversation),
    isDisabled: (app, { activeConversation, messages }) =>
      !isMemoAvailable(app, activeConversation) || !messages.some(messageCopyText),
    async run(app, { threadConversationId: conversationId, messages }) {
      const modes = app.slice(threadModes);
      const { selectedMessages } = modes.get();
      const source = { conversationId, messageIds: messages.map(({ id }) => id), mode: "ai" } as const;
      const failure = await app.do.memo.appendMessagesToMemo(source, target);
      app.do.status.setErrorText(failure);
      if (!failure && modes.get().selectedMessages === selectedMessages) app.do.threadModes.clearMessageSelection();
    },
  };
}

// The buttons of the selection's bar, around the count of what is selected.

export const COMMANDS_BEFORE_COUNT: readonly SelectionCommand[] = [moveToDiscussion];

export const COMMANDS_AFTER_COUNT: readonly SelectionCommand[] = [forwardSelection, noteFact, noteDecision, notePlan];
