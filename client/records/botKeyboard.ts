import type { Message } from "./message.ts";

export interface BotComposerMarkup {
  /** The bot's message that brought it. */
  message: Message;
  markup: {
    /** Rows of button texts. */
    keyboard?: string[][];
    one_time_keyboard?: boolean;
    resize_keyboard?: boolean;
    is_persistent?: boolean;
    input_field_placeholder?: string;
  };
  answered?: boolean;
}

export interface BotComposerState {
  keyboard?: BotComposerMarkup;
  /** The bot asks for a reply to its message. */
  force?: BotComposerMarkup;
}

export interface BotCommands {
  username: string;
  /** Left out when the bot has declared none. */
  commands?: { command: string; description: string }[];
}
