import { useEffect } from "react";
import type { ScreenAnnotationSession } from "./ScreenAnnotationSession.ts";
import { acquireAnnotationSession, type SharedScreen } from "./sharedAnnotations.ts";

interface ScreenAnnotationsProps {
  screen: SharedScreen | null;
  /** The same function for as long as the view stands. It hears of a missing session too. */
  onSession: (session: ScreenAnnotationSession | null) => void;
}

/** Keeps the marks on the shared screen, whether or not anybody here looks. */
export function ScreenAnnotations({ screen, onSession }: ScreenAnnotationsProps) {
  const { room, callId, presenter, source, continuity } = screen ?? {};
  useEffect(() => {
    if (!room || !callId || !presenter || !source || !continuity) return onSession(null);
    const { session, release } = acquireAnnotationSession({ room, callId, presenter, source, continuity });
    onSession(session);
    return () => {
      release();
      onSession(null);
    };
  }, [room, callId, presenter, source, continuity, onSession]);
  return null;
}
