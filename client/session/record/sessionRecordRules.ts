/*
 * Holds the rules by which a session record is built from a sign-in answer, compared, merged and
 * changed. The functions never alter the record they get; they return a new one, or the same one
 * when a change is refused. Two revision numbers decide what is fresher, one for the availability
 * status and one for the thread list preference. Answers about the profile are first brought into
 * the shape of session settings, which `withSettings` can lay over a session.
 */
import { isRecord } from "../../../shared/untrusted.ts";
import { isSameSession } from "../../core/tokens/accessToken.ts";
import type { AuthReply, AuthSession, OwnProfile, SessionSettings, VideoEffect } from "../../records/session.ts";
import type { AvailabilityStatus } from "../../records/status.ts";
import type { UserProfile } from "../../records/user.ts";
import { soundStatus } from "../../records/soundRecords.ts";
import { mergeCurrentDevice } from "./deviceLookRules.ts";

/**
 * The caller's default counts only when the answer names no method. With a method given, anything
 * but "oidc" means a login that is not corporate, even if the default is true.
 */
export function sessionFromAuthReply(reply: AuthReply, corporateByDefault = false): AuthSession {
  return {
    corporateLogin: reply.auth_method === undefined ? corporateByDefault : reply.auth_method === "oidc",
    accessToken: reply.access_token,
    refreshToken: reply.refresh_token,
    user: reply.user,
    currentDevice: reply.current_device,
  };
}

/** The same login with the very same tokens. */
export function isSameSessionRecord(a: AuthSession | null, b: AuthSession): boolean {
  // For a null `a` the first comparison is already false, so the later reads of its tokens don't
  // run.
  return a?.user.id === b.user.id && a.accessToken === b.accessToken && a.refreshToken === b.refreshToken;
}

/** The same login, whatever renewals lie between the two. */
export function isSameUserSession(a: AuthSession | null, b: AuthSession): a is AuthSession {
  return a?.user.id === b.user.id && isSameSession(a, b.accessToken);
}

/** Takes a fresher copy of the same login, but never its tokens, nor a status or list preference older than the held one. */
export function mergeSessionRecord<Held extends AuthSession | null>(
  current: Held,
  fresh: AuthSession,
): Held | AuthSession {
  // A null `current` also comes back as it is, so a late copy can't revive a login that has ended.
  if (!isSameUserSession(current, fresh)) return current;
  // Status and server time are chosen together: against a held revision 5, a copy with revision 4
  // changes neither. A copy without a status can't erase the held one.
  const { availabilityStatus, availabilityServerTime } = fresh.availabilityStatus
    ? applyAvailabilityStatus(current, fresh.accessToken, fresh.availabilityStatus, fresh.availabilityServerTime)
    : current;
  const { accessToken, refreshToken, hideThreadsFromChatLists, threadListPreferenceRevision } = current;
  const merged = { ...fresh, accessToken, refreshToken, availabilityStatus, availabilityServerTime };
  // Strictly greater: a held 1 against a copy that started from 0 keeps the held choice, while 1
  // against 1 takes the fresh one.
  return (threadListPreferenceRevision ?? 0) > (fresh.threadListPreferenceRevision ?? 0)
    ? { ...merged, hideThreadsFromChatLists, threadListPreferenceRevision }
    : merged;
}

/** Refuses the status of another login or user, and one of a lower revision. */
export function applyAvailabilityStatus<Held extends AuthSession | null>(
  session: Held,
  token: string,
  status: AvailabilityStatus,
  serverTime?: string,
): Held {
  if (!session || !isSameSession(session, token)) return session;
  if (status.user_id && status.user_id !== session.user.id) return session;
  // An equal revision passes, and a status without a revision isn't compared at all. A held status
  // without one counts as 0.
  if (status.revision !== undefined && status.revision < (session.availabilityStatus?.revision ?? 0)) return session;
  return {
    ...session,
    availabilityStatus: status,
    availabilityServerTime: serverTime ?? session.availabilityServerTime,
  };
}

export function setThreadListPreference(session: AuthSession, hideThreadsFromChatLists: boolean): AuthSession {
  const revision = session.threadListPreferenceRevision ?? 0;
  // The first choice is recorded even when it equals the held value: going from 0 to 1 lets it
  // outrank a profile load begun before it. From then on a repeated choice returns the same object
  // and raises nothing.
  if (revision > 0 && session.hideThreadsFromChatLists === hideThreadsFromChatLists) return session;
  return { ...session, hideThreadsFromChatLists, threadListPreferenceRevision: revision + 1 };
}

export const defaultVideoEffect: VideoEffect = { mode: "none", blur_radius: 10, selected_background_id: "black" };

/**
 * Merges field by field, so a change of the background alone keeps the mode. `??` lets a blur
 * radius of 0 stand.
 */
export function mergeVideoEffect(stored?: Partial<VideoEffect>, incoming?: Partial<VideoEffect>): VideoEffect {
  return {
    mode: incoming?.mode ?? stored?.mode ?? defaultVideoEffect.mode,
    blur_radius: incoming?.blur_radius ?? stored?.blur_radius ?? defaultVideoEffect.blur_radius,
    selected_background_id:
      incoming?.selected_background_id ?? stored?.selected_background_id ?? defaultVideoEffect.selected_background_id,
  };
}

/**
 * A setting missing from `changes` keeps the session's value, while an explicit false replaces
 * true. The revision of the list preference is carried over unchanged, which later tells
 * `mergeSessionRecord` from which state a load started.
 */
export function withSettings(session: AuthSession, changes: Partial<SessionSettings>): AuthSession {
  return {
    ...session,
    user: changes.user ?? session.user,
    currentDevice: mergeCurrentDevice(session.currentDevice, changes.currentDevice),
    muteNewPublicSpaceGroups: changes.muteNewPublicSpaceGroups ?? session.muteNewPublicSpaceGroups ?? false,
    hideThreadsFromChatLists: changes.hideThreadsFromChatLists ?? session.hideThreadsFromChatLists ?? false,
    videoEffect: mergeVideoEffect(session.videoEffect, changes.videoEffect),
    videoBackgrounds: changes.videoBackgrounds ?? session.videoBackgrounds ?? [],
    availabilityStatus: changes.availabilityStatus ?? session.availabilityStatus,
    availabilityServerTime: changes.availabilityServerTime ?? session.availabilityServerTime,
  };
}

/**
 * What an answer about the own profile changes in the session of `heldUser`. Not `currentDevice`: only this device
 * changes its theme and text size.
 */
export function settingsOfProfile(heldUser: UserProfile, profile: OwnProfile): SessionSettings {
  // User fields absent from the answer keep their held values, but an absent flag becomes false
  // and so replaces the held one in `withSettings`.
  return {
    user: { ...heldUser, ...profile.user },
    muteNewPublicSpaceGroups: profile.mute_new_public_space_groups ?? false,
    hideThreadsFromChatLists: profile.hide_threads_from_chat_lists ?? false,
    videoEffect: profile.video_effect,
    videoBackgrounds: profile.video_backgrounds,
    availabilityStatus: soundStatus(profile.status),
    availabilityServerTime: profile.server_time,
  };
}

/** Equal for two sessions that differ in nothing but the availability status and the order of their keys. */
export function sessionFingerprint(session: AuthSession | null): string {
  if (!session) return "";
  const { availabilityStatus, availabilityServerTime, ...lasting } = session;
  // The replacer also runs on nested values, so the keys inside `user` are sorted as well as the
  // outer ones.
  return JSON.stringify(lasting, (_key, value: unknown) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value,
  );
}
