export interface EmojiEntry {
  /** Fully qualified: exactly what goes into a message. */
  readonly emoji: string;
  readonly label: string;
  readonly keywords: readonly string[];
}

export interface EmojiCategory {
  readonly id: string;
  readonly label: string;
  readonly emojis: readonly EmojiEntry[];
}
