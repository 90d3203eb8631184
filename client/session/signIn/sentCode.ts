import type { OtpChallenge } from "../../records/session.ts";

/** A code that somebody waits for: it finds its field again after a reload, and after second thoughts about the number. */
export interface SentCode {
  phone: string;
  sentAt: number;
  request: OtpChallenge;
}

const STORAGE_KEY = "velmo.auth.sent-code";

export function keepSentCode(code: SentCode | null): void {
  try {
    if (code) sessionStorage.setItem(STORAGE_KEY, JSON.stringify(code));
    else sessionStorage.removeItem(STORAGE_KEY);
  } catch {
    // Then a new one has to be asked for.
  }
}

/** With the times that are left of it; none once it has run out. */
export function readSentCode(): SentCode | null {
  try {
    const code = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? "null") as SentCode | null;
    if (!code) return null;
    const waited = Math.abs(Date.now() - code.sentAt) / 1000;
    const left = (seconds: number) => Math.max(Math.ceil(seconds - waited), 0);
    const { expires_in_seconds, retry_after_seconds } = code.request;
    const times = { expires_in_seconds: left(expires_in_seconds), retry_after_seconds: left(retry_after_seconds) };
    return times.expires_in_seconds > 0 ? { ...code, request: { ...code.request, ...times } } : null;
  } catch {
    return null;
  }
}
