import { apiGetOwnProfile } from "../../core/endpoints/profile.ts";
import type { AuthSession, OwnProfile, SessionSettings } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import {
  isSameUserSession,
  mergeSessionRecord,
  settingsOfProfile,
  withSettings,
} from "../record/sessionRecordRules.ts";
import { updateStoredSession } from "../record/sessionStore.ts";
import { currentSession } from "../sessionState.ts";
import { holdSession } from "./heldSession.ts";

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** For what the own profile carries beside the session's settings: the window background, the ringtone. */
    ownProfileLoaded?(app: AppRuntime, profile: OwnProfile): void;
  }
}

export function updateSession(app: AppRuntime, change: (session: AuthSession) => AuthSession): void {
  const held = currentSession(app);
  const changed = held && change(held);
  if (changed && changed !== held) mergeIn(app, changed);
}

export function applySessionSettings(
  app: AppRuntime,
  session: AuthSession,
  changes: Partial<SessionSettings>,
): AuthSession {
  const changed = withSettings(session, changes);
  mergeIn(app, changed);
  return changed;
}

export async function loadOwnProfile(app: AppRuntime, session: AuthSession): Promise<AuthSession> {
  const profile = await apiGetOwnProfile(session.accessToken);
  const held = currentSession(app);
  if (isSameUserSession(held, session)) {
    // The answer may not know of what the user has changed meanwhile.
    if (held !== session) return loadOwnProfile(app, held);
    for (const feature of app.features) feature.ownProfileLoaded?.(app, profile);
  }
  return applySessionSettings(app, session, settingsOfProfile(session.user, profile));
}

/** For what was changed on other devices, of which no event tells. What is held stays when the reading fails. */
export async function refreshOwnProfile(app: AppRuntime): Promise<void> {
  const session = currentSession(app);
  if (!session) return;
  await loadOwnProfile(app, session).catch((error: unknown) =>
    console.warn("[session] the own profile was not read", error),
  );
}

/** Unless the copy is of a login that is no longer the current one. */
function mergeIn(app: AppRuntime, fresh: AuthSession): void {
  const held = currentSession(app);
  if (!isSameUserSession(held, fresh)) return;
  updateStoredSession(fresh);
  holdSession(app, mergeSessionRecord(held, fresh));
}
