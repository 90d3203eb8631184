/** Who is mentioned, and under which name. */
export interface MentionedUser {
  user_id: string;
  label: string;
}

/** A mention's place in a body, in UTF-16 units, escapes included. */
export interface MentionRange extends MentionedUser {
  start: number;
  end: number;
}

/** What a composer holds, in the form in which it is stored and sent. */
export interface ComposerSnapshot {
  /** Markdown without a trailing newline. */
  body: string;
  mentions: readonly MentionRange[];
}

export const EMPTY_SNAPSHOT: ComposerSnapshot = { body: "", mentions: [] };

export function sameSnapshot(a: ComposerSnapshot, b: ComposerSnapshot): boolean {
  return a.body === b.body && mentionsKey(a) === mentionsKey(b);
}

function mentionsKey({ mentions }: ComposerSnapshot): string {
  return JSON.stringify(mentions.map(({ user_id, label, start, end }) => [user_id, label, start, end]));
}
