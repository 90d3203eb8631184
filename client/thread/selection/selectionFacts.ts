import type { Command } from "../../frame/Command.ts";
import type { Message } from "../../records/message.ts";
import type { OpenChatFacts } from "../menu/messageFacts.ts";

export interface SelectionFacts extends OpenChatFacts {
  /** In the order in which they were selected; never empty. */
  readonly messages: readonly Message[];
}

export type SelectionCommand = Command<SelectionFacts>;
