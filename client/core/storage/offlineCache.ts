import { isRecord } from "../../../shared/untrusted.ts";
import { isDesktop } from "../desktop/bridge.ts";
import { readStored, readStoredJson, writeStored } from "./webStorage.ts";
import { isConversationSummary, type ConversationSummary } from "../../records/conversation.ts";
import type { TermsPolicy } from "../../records/session.ts";
import { soundConversation } from "../../records/soundRecords.ts";

/** What the desktop app needs to start without a network. A browser keeps none of it. */
export interface OfflineConversationCache {
  conversations?: readonly ConversationSummary[];
  policy?: TermsPolicy | null;
}

const OFFLINE_CACHE_MAX_CONVERSATIONS = 1000;
const OFFLINE_CACHE_MAX_BYTES = 2 * 1024 * 1024;
const MAX_CHARACTERS = OFFLINE_CACHE_MAX_BYTES / 2;

/** Their stored policy is not served, even if the storage refused to forget it. */
const offlineCacheDisabledUsers = new Set<string>();

export function readOfflineCache(userId: string): OfflineConversationCache {
  if (!isDesktop() || !userId) return {};
  const key = offlineCacheKey(userId);
  const stored = (readStored(key)?.length ?? 0) <= MAX_CHARACTERS && readStoredJson(key);
  if (!isRecord(stored)) return {};
  const { conversations, policy } = stored;
  return {
    conversations: Array.isArray(conversations)
      ? conversations.filter(isConversationSummary).map(soundConversation).slice(0, OFFLINE_CACHE_MAX_CONVERSATIONS)
      : undefined,
    policy: isAcceptedPolicy(policy) && !offlineCacheDisabledUsers.has(userId) ? policy : undefined,
  };
}

/** Replaces the fields given. An empty or unaccepted policy removes the stored one. */
export function writeOfflineCache(userId: string, patch: OfflineConversationCache) {
  if (!isDesktop() || !userId) return;
  if (isAcceptedPolicy(patch.policy)) offlineCacheDisabledUsers.delete(userId);
  else if ("policy" in patch) offlineCacheDisabledUsers.add(userId);

  const merged = { ...readOfflineCache(userId), ...patch };
  const policy = isAcceptedPolicy(merged.policy) ? merged.policy : undefined;
  let conversations = merged.conversations?.slice(0, OFFLINE_CACHE_MAX_CONVERSATIONS);
  let text = JSON.stringify({ conversations, policy });
  while (text.length > MAX_CHARACTERS && conversations?.length) {
    conversations = conversations.slice(0, Math.floor(conversations.length / 2));
    text = JSON.stringify({ conversations, policy });
  }
  const stored = text.length <= MAX_CHARACTERS && writeStored(offlineCacheKey(userId), text);
  if (!stored && offlineCacheDisabledUsers.has(userId)) clearOfflineCache(userId);
}

export function clearOfflineCache(userId: string) {
  offlineCacheDisabledUsers.add(userId);
  writeStored(offlineCacheKey(userId), null);
}

function offlineCacheKey(userId: string): string {
  return `velmo.desktop.offline.v1:${encodeURIComponent(userId)}`;
}

function isAcceptedPolicy(value: unknown): value is TermsPolicy {
  return isRecord(value) && value.terms_accepted === true && typeof value.terms_version === "string";
}
