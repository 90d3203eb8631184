import { moveToDiscussion } from "../discussion/discussionCommands.ts";
import { noteDecision, noteFact, notePlan } from "./noteCommands.ts";
import { forwardSelection } from "../forwarding/forwardCommands.ts";
import type { SelectionCommand } from "./selectionFacts.ts";

// The buttons of the selection's bar, around the count of what is selected.

export const COMMANDS_BEFORE_COUNT: readonly SelectionCommand[] = [moveToDiscussion];

export const COMMANDS_AFTER_COUNT: readonly SelectionCommand[] = [forwardSelection, noteFact, noteDecision, notePlan];
