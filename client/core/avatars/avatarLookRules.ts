const TONE_COUNT = 16;

export function avatarInitials(title?: string | null): string {
  const words = (title ?? "").split(/\s+/).filter(Boolean).slice(0, 2);
  return words.map(([first = ""]) => first.toUpperCase()).join("") || "?";
}

/** Which of the sixteen colours belongs to a name: the value of `data-tone`. A person is of kind "dm". */
export function avatarTone(title: string | null | undefined, kind: string): number {
  let hash = 2166136261;
  for (const character of `${kind}:${title?.trim() || "avatar"}`) {
    hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 16777619);
  }
  return (hash >>> 0) % TONE_COUNT;
}
