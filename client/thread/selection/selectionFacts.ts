import type { Command } from "../../frame/Command.ts";
import type { Message } from "../../records/message.ts";
import type { ChatFacts } from "../menu/messageFacts.ts";

export interface SelectionFacts extends ChatFacts {
  /** In the order in which they were selected; never empty. */
  readonly messages: readonly Message[];
}

export type SelectionCommand = Command<SelectionFacts>;
