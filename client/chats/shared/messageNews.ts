import { openConversation } from "../../conversations/history/openConversation.ts";
import { presentMessage } from "../../conversations/history/presentMessages.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { conversationIdOf, payloadOf } from "../../frame/realtime/payloads.ts";
import { isConfirmedMessage, type Message } from "../../records/message.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import { soundMessage } from "../../records/soundRecords.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";

export interface MessageFollower {
  readonly conversationId: string;
  /** New and changed messages, deleted ones too. The same message may come many times. */
  onMessages(messages: readonly Message[]): void;
  onHidden(messageIds: readonly string[]): void;
  onCleared(): void;
  onReconnected(): void;
}

/** The listeners join with the first page that needs them, so a start does not carry them. */
const followers = defineResource("messageFollowers", "device", (app) => {
  const all = new Set<MessageFollower>();
  const tell =
    (news: (follower: MessageFollower, event: RealtimeEvent) => void): RealtimeEventHandler =>
    (_, event) => {
      for (const follower of all) if (follower.conversationId === conversationIdOf(event)) news(follower, event);
    };
  const tellMessage = tell((follower, event) => {
    const message = soundMessage(payloadOf<Message>(event, "id", "conversation_id", "created_at"));
    follower.onMessages([presentMessage(app, message)]);
  });
  app.add({
    events: {
      "message.created": tellMessage,
      "message.updated": tellMessage,
      "messages.hidden": tell((follower, event) => follower.onHidden(messageIdsOf(event))),
      "channel.history.updated": tell((follower, event) => follower.onHidden(messageIdsOf(event))),
      "conversation.cleared": tell((follower) => follower.onCleared()),
    },
    catchUp: async () => all.forEach((follower) => follower.onReconnected()),
  });
  return all;
});

/** Tells what the thread holds of a chat, and from then on what happens in it, be it open or not. Returns the end. */
export function followMessages(app: AppRuntime, follower: MessageFollower): () => void {
  const open = app.slice(openConversation);
  let told: readonly Message[] | undefined;
  function tellThread() {
    const { conversationId, messages } = open.get().openWindow;
    if (conversationId !== follower.conversationId || messages === told) return;
    told = messages;
    follower.onMessages(messages.filter(isConfirmedMessage));
  }
  tellThread();
  const unsubscribe = open.store.subscribe(tellThread);
  app.resource(followers).add(follower);
  return () => {
    unsubscribe();
    app.resource(followers).delete(follower);
  };
}

function messageIdsOf(event: RealtimeEvent): string[] {
  return payloadOf<{ message_ids?: string[] }>(event).message_ids ?? [];
}
