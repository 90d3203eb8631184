const TONE_COUNT = 16;

/** No word begins with its quotation mark. */
const INITIAL = /[\p{L}\p{N}\p{Extended_Pictographic}]/u;

export function avatarInitials(title?: string | null): string {
  const initials = (title ?? "").split(/\s+/).flatMap((word) => INITIAL.exec(word) ?? []);
  return initials.slice(0, 2).join("").toUpperCase() || "?";
}

/** Which of the sixteen colours belongs to a name: the value of `data-tone`. A person is of kind "dm". */
export function avatarTone(title: string | null | undefined, kind: string): number {
  let hash = 2166136261;
  for (const character of `${kind}:${title?.trim() || "avatar"}`) {
    hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 16777619);
  }
  return (hash >>> 0) % TONE_COUNT;
}
