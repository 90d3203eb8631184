/*
 * Records the choice to hide threads in a copy of the session and raises its revision, unless a
 * recorded choice is merely repeated.
 */
import type { AuthSession } from "../../records/session.ts";

export function setThreadListPreference(session: AuthSession, hideThreadsFromChatLists: boolean): AuthSession {
  const revision = session.threadListPreferenceRevision ?? 0;
  if (revision > 0 && session.hideThreadsFromChatLists === hideThreadsFromChatLists) return session;
  return { ...session, hideThreadsFromChatLists, threadListPreferenceRevision: revision + 1 };
}
