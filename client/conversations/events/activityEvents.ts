import { serverNow } from "../../../shared/serverClock.ts";
import type { MessageStream } from "../../records/message.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { withValue } from "../byConversation.ts";
import { assistantStreams, typing, type Typist } from "./conversationActivity.ts";
import { hasArrived, streamRowId } from "./streamMessages.ts";
import { loadedMessages } from "../history/threadCache.ts";
import { currentUserId } from "../../session/login.ts";
import { keepListIfSame } from "../../records/sameRecord.ts";
import { soundStream } from "../../records/soundRecords.ts";
import { conversationIdOf, payloadOf } from "../../frame/realtime/payloads.ts";

const TYPING_SWEEP_MS = 1500;

const applyStreamEvent: RealtimeEventHandler = (app, event) => {
  const stream = soundStream(payloadOf<MessageStream>(event, "conversation_id", "stream_id", "created_at"));
  const id = stream.conversation_id;
  const isOver = stream.state === "cancelled" || hasArrived(stream, loadedMessages(app, id));
  changeStreams(app, id, (held) => [
    ...held.filter((other) => other.stream_id !== stream.stream_id),
    ...(isOver ? [] : [stream]),
  ]);
};

export const activityEvents: Record<string, RealtimeEventHandler> = {
  "message.stream.started": applyStreamEvent,
  "message.stream.delta": applyStreamEvent,
  "message.stream.completed": applyStreamEvent,
  "message.stream.failed": applyStreamEvent,

  "typing.updated"(app, event) {
    const {
      user_id: userId,
      active,
      expires_at: expiresAt = "",
    } = payloadOf<{
      user_id: string;
      active?: boolean;
      expires_at?: string;
    }>(event, "user_id");
    if (userId === currentUserId(app)) return;
    if (active) setTypist(app, conversationIdOf(event), { userId, expiresAt });
    else stopTyping(app, conversationIdOf(event), userId);
  },
};

/** The timer runs only while someone is typing. */
export const typingExpiryEffect: Effect = {
  id: "conversations.typingExpiry",
  inputs: (app) => [isAnyoneTyping(app)],
  run(app) {
    if (!isAnyoneTyping(app)) return;
    const sweep = setInterval(() => {
      for (const [id, typist] of Object.entries(app.slice(typing).get().typingByConversation)) {
        if (!(Date.parse(typist?.expiresAt ?? "") > serverNow())) setTypist(app, id, undefined);
      }
    }, TYPING_SWEEP_MS);
    return () => clearInterval(sweep);
  },
};

/** The message is the finished answer, or the row in which its stream is shown. */
export function dropStreamOf(app: AppRuntime, conversationId: string, messageId: string) {
  changeStreams(app, conversationId, (held) =>
    held.filter((stream) => stream.final_message_id !== messageId && streamRowId(stream) !== messageId),
  );
}

/** After a gap nobody knows which of them have ended. Those that go on come back whole with their next event. */
export function dropRunningStreams(app: AppRuntime) {
  for (const conversationId of Object.keys(app.slice(assistantStreams).get().aiStreams)) {
    changeStreams(app, conversationId, (held) => held.filter(({ state }) => state === "failed"));
  }
}

/** Leaves another person who has begun typing since in place. */
export function stopTyping(app: AppRuntime, conversationId: string, userId: string) {
  const typist = app.slice(typing).get().typingByConversation[conversationId];
  if (typist?.userId === userId) setTypist(app, conversationId, undefined);
}

function setTypist(app: AppRuntime, conversationId: string, typist: Typist | undefined) {
  app
    .slice(typing)
    .set((held) => ({ typingByConversation: withValue(held.typingByConversation, conversationId, typist) }));
}

function isAnyoneTyping(app: AppRuntime): boolean {
  return Object.keys(app.slice(typing).get().typingByConversation).length > 0;
}

function changeStreams(
  app: AppRuntime,
  conversationId: string,
  change: (held: readonly MessageStream[]) => MessageStream[],
) {
  app.slice(assistantStreams).set(({ aiStreams }) => {
    const held = aiStreams[conversationId] ?? [];
    return { aiStreams: withValue(aiStreams, conversationId, keepListIfSame(held, change(held))) };
  });
}
