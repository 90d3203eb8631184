import { useEffect, useState } from "react";
import { apiGetConferenceSession } from "../../core/endpoints/conferenceSessions.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { ConferenceSessionReport } from "../../records/conferenceSession.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";

interface Reading {
  readonly report?: ConferenceSessionReport;
  readonly error: string;
}

export function useSessionReport(sessionId: string): Reading & { retry(): void } {
  const app = useApp();
  const [reading, setReading] = useState<Reading>({ error: "" });
  const [attempt, setAttempt] = useState(0);
  useEffect(() => {
    const login = currentLogin(app);
    if (!login) return;
    let left = false;
    const take = (next: Reading) => !left && login.isCurrent() && setReading(next);
    apiGetConferenceSession(login.accessToken, sessionId).then(
      ({ session }) => take({ report: session, error: "" }),
      (error: unknown) => take({ error: describeFailure(error, "Не удалось открыть историю конференции") }),
    );
    return () => void (left = true);
  }, [app, sessionId, attempt]);

  function retry() {
    setReading({ error: "" });
    setAttempt(attempt + 1);
  }
  return { ...reading, retry };
}
