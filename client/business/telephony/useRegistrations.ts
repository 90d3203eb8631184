import { useCallback, useEffect, useRef, useState } from "react";
import { useClock } from "../../core/dates/useClock.ts";
import { startPeriodicTask, type PeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { useApp } from "../../runtime/context.ts";
import { refreshSipRegistrationStatus } from "./telephonyActions.ts";

const REFRESH_MS = 5000;

export interface Registrations {
  /** The time by which the accounts are judged. */
  readonly now: number;
  /** The user has asked for it: the regular ones pass unseen. */
  readonly refreshing: boolean;
  readonly failed: boolean;
  refresh(): void;
}

/** Follows the registrations of a space that has been loaded, for as long as its page is open and seen. */
export function useRegistrations(spaceId: string): Registrations {
  const app = useApp();
  const now = useClock(REFRESH_MS);
  const [state, setState] = useState({ refreshing: false, failed: false });
  const task = useRef<PeriodicTask>(null);

  useEffect(() => {
    async function follow(signal: AbortSignal) {
      if (document.hidden) return;
      const failed = await refreshSipRegistrationStatus(app, spaceId, signal).then(
        () => false,
        () => true,
      );
      if (!signal.aborted) setState({ refreshing: false, failed });
    }
    const following = startPeriodicTask(follow, REFRESH_MS, { immediate: false });
    task.current = following;
    return () => following.stop();
  }, [app, spaceId]);

  const refresh = useCallback(() => {
    setState((held) => ({ ...held, refreshing: true }));
    task.current?.trigger();
  }, []);
  return { ...state, now, refresh };
}
