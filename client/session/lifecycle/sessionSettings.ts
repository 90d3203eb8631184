import { apiGetOwnProfile } from "../../core/endpoints/profile.ts";
import { isSameSession } from "../../core/tokens/accessToken.ts";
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
  if (isSameSession(currentSession(app), session.accessToken)) {
    for (const feature of app.features) feature.ownProfileLoaded?.(app, profile);
  }
  return applySessionSettings(app, session, settingsOfProfile(session.user, profile));
}

/** Unless the copy is of a login that is no longer the current one. */
function mergeIn(app: AppRuntime, fresh: AuthSession): void {
  const held = currentSession(app);
  if (!isSameUserSession(held, fresh)) return;
  updateStoredSession(fresh);
  holdSession(app, mergeSessionRecord(held, fresh));
}
