import { normalizeInviteCode, readInviteCodeFromUrl } from "../../core/links/linkReaders.ts";
import type { AuthenticatorChallenge, OtpChallenge } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** Starts afresh with every person, so nobody finds the number of the one before. */
export const signInForm = defineSlice("signInForm", "account", () => ({
  phoneInput: "+7",
  inviteCodeInput: readInviteCodeFromUrl(""),
  inviteRequired: false,
  waitlistJoined: false,
  otpInput: "",
  authenticatorCode: "",
  requestState: null as OtpChallenge | null,
  authenticatorState: null as AuthenticatorChallenge | null,
  /** What the server offers in place of a channel that has failed, which may be nothing. Null until one has. */
  failedAvailableChannels: null as readonly string[] | null,
  /** From when a new code may be asked for, by the server's clock. */
  otpRetryAt: null as number | null,
}));

export function changeInviteCode(app: AppRuntime, text: string): void {
  app.slice(signInForm).set({ inviteCodeInput: normalizeInviteCode(text) });
  app.do.status.setErrorText("");
}
