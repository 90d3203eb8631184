import type { AuthSession } from "../../records/session.ts";
import type { UserProfile } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { holdSession } from "../lifecycle/heldSession.ts";
import { readStoredSession, saveSession } from "../record/sessionStore.ts";
import { currentSession } from "../sessionState.ts";

/** The server's word on the phone number of an account. */
export interface AttachedPhone {
  user_id: string;
  has_phone: boolean;
  phone_last4?: string;
}

/** Returns the session unchanged when the confirmation is not about it. */
function applyPhoneAttachment(session: AuthSession | null, token: string, phone: AttachedPhone): AuthSession | null {
  const { user_id, has_phone, phone_last4 = "" } = phone;
  if (session?.accessToken !== token || session.user.id !== user_id) return session;
  if (!has_phone || !/^\d{4}$/.test(phone_last4)) return session;
  return { ...session, user: { ...session.user, has_phone, phone_last4 } };
}

function savePhoneAttachment(token: string, phone: AttachedPhone): void {
  const stored = readStoredSession();
  const attached = applyPhoneAttachment(stored, token, phone);
  if (!attached || attached === stored) throw new Error("Phone attachment account changed");
  saveSession(attached);
  const saved = readStoredSession();
  const sameAccount = saved?.accessToken === token && saved.user.id === phone.user_id;
  if (!sameAccount || !saved.user.has_phone || saved.user.phone_last4 !== phone.phone_last4) {
    throw new Error("Phone attachment could not be saved");
  }
}

export function handlePhoneAttached(app: AppRuntime, phone: AttachedPhone): void {
  const held = currentSession(app);
  const token = held?.accessToken ?? "";
  savePhoneAttachment(token, phone);
  holdSession(app, applyPhoneAttachment(held, token, phone));
}

export function maskedPhoneHint(user: Pick<UserProfile, "has_phone" | "phone_last4">, prefix = "•••• "): string {
  const digits = user.phone_last4?.trim();
  return user.has_phone === false || !digits ? "" : prefix + digits;
}
