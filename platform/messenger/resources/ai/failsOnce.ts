const FAILS_ONCE = "#сбой";

/** Tells, the first time that a user sends a text with "#сбой" in it, that the script is to fail. */
export function createFailsOnce(): (userId: string, text: string) => boolean {
  const failed = new Set<string>();
  return (userId, text) => {
    const key = `${userId} ${text}`;
    if (!text.includes(FAILS_ONCE) || failed.has(key)) return false;
    failed.add(key);
    return true;
  };
}
