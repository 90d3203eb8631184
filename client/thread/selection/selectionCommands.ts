import { moveToDiscussion } from "../discussion/discussionCommands.ts";
import { noteDecision, noteFact, notePlan } from "./noteCommands.ts";
import { forwardSelection } from "../forwarding/forwardCommands.ts";
import type { SelectionCommand } from "./selectionFacts.ts";

/** The buttons that follow the count on the selection's bar. */
export const SELECTION_COMMANDS: readonly SelectionCommand[] = [
  moveToDiscussion,
  forwardSelection,
  noteFact,
  noteDecision,
  notePlan,
];
