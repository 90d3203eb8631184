import { useSyncExternalStore } from "react";
import type { DrawingSession } from "./DrawingSession.ts";

const never = () => () => {};

/** Redraws only when the value differs, since somebody's pointer changes the session many times a second. */
export function useSessionValue<Session extends DrawingSession, Value>(
  session: Session,
  read: (session: Session) => Value,
): Value;
export function useSessionValue<Session extends DrawingSession, Value>(
  session: Session | null,
  read: (session: Session) => Value,
): Value | undefined;
export function useSessionValue<Session extends DrawingSession, Value>(
  session: Session | null,
  read: (session: Session) => Value,
) {
  return useSyncExternalStore(session?.subscribe ?? never, () => (session ? read(session) : undefined));
}
