import { isRecord } from "../../shared/untrusted.ts";
import { readStoredJson, writeStored } from "../core/storage/webStorage.ts";
import { defineResource, type AppRuntime } from "../runtime/runtime.ts";
import { type ByConversation, withValue } from "./byConversation.ts";

/** What this device remembers of chats before the server has confirmed it. */
export interface LocalChatState {
  hiddenMessageIdsByConversation: ByConversation<readonly string[]>;
  /** The time of the message from which the user marked a chat unread. */
  unreadAnchorByConversation: ByConversation<string>;
}

const LOCAL_CHAT_STATE_KEY = "velmo.chat.local-state.v1";

const localChatState = defineResource("localChatState", "device", readLocalChatState);

export function hiddenMessageIdsOf(app: AppRuntime, conversationId: string): readonly string[] {
  const ids = app.resource(localChatState).hiddenMessageIdsByConversation[conversationId];
  return Array.isArray(ids) ? ids : [];
}

export function setHiddenMessageIds(app: AppRuntime, conversationId: string, ids: readonly string[]) {
  const state = app.resource(localChatState);
  state.hiddenMessageIdsByConversation = withValue(state.hiddenMessageIdsByConversation, conversationId, ids);
  writeLocalChatState(state);
}

export function unreadAnchors(app: AppRuntime): ByConversation<string> {
  return app.resource(localChatState).unreadAnchorByConversation;
}

export function unreadAnchorOf(app: AppRuntime, conversationId: string): string | undefined {
  return unreadAnchors(app)[conversationId];
}

export function setUnreadAnchor(app: AppRuntime, conversationId: string, time: string | undefined) {
  const state = app.resource(localChatState);
  if (state.unreadAnchorByConversation[conversationId] === time) return;
  state.unreadAnchorByConversation = withValue(state.unreadAnchorByConversation, conversationId, time);
  writeLocalChatState(state);
}

export function clearUnreadAnchor(app: AppRuntime, conversationId: string) {
  setUnreadAnchor(app, conversationId, undefined);
}

function readLocalChatState(): LocalChatState {
  const stored = readStoredJson(LOCAL_CHAT_STATE_KEY);
  const mapOf = <T>(name: keyof LocalChatState) =>
    (isRecord(stored) && isRecord(stored[name]) ? stored[name] : {}) as ByConversation<T>;
  const state: LocalChatState = {
    hiddenMessageIdsByConversation: mapOf("hiddenMessageIdsByConversation"),
    unreadAnchorByConversation: mapOf("unreadAnchorByConversation"),
  };
  // Earlier versions kept message texts here, where no sign-out removes them.
  if (isRecord(stored) && "recentMessagesByConversation" in stored) writeLocalChatState(state);
  return state;
}

function writeLocalChatState(state: LocalChatState) {
  writeStored(LOCAL_CHAT_STATE_KEY, JSON.stringify(state));
}
