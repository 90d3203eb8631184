import { serverNow } from "../../../shared/serverClock.ts";
import { apiSendMessage, type SendMessageInput } from "../../core/endpoints/messages.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { createKeyedSerialQueue } from "../../core/scheduling/serialQueue.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { snapshotOfMessage } from "../drafts/composerDraft.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { type Keeping, outbox } from "./outbox.ts";
import { isRefusal, type SendOutcome } from "./outgoing.ts";

export interface Delivery extends Keeping {
  /** For what cannot be posted from its copy alone. */
  post?(accessToken: string): Promise<Message>;
  /** What it waits for in place of its turn. When that finds no way to the server, this doesn't look for one. */
  after?: Promise<SendOutcome>;
}

/** By chat: a message leaves when the one before it has arrived or failed. */
export const sendingQueues = defineResource("sendingQueues", "account", createKeyedSerialQueue);

/**
 * For messages between which nothing may come: all show at once, and each leaves `after` the one before it. What is written
 * meanwhile waits for the last of them, but not for ever. Tells of the first that has failed.
 */
export async function sendInRow<Item>(
  app: AppRuntime,
  conversationId: string,
  items: readonly Item[],
  send: (item: Item, after: Promise<SendOutcome>) => Promise<SendOutcome>,
  patienceMs = 30_000,
): Promise<SendOutcome> {
  const turn = Promise.withResolvers<SendOutcome>();
  let after = turn.promise;
  const row = items.map((item) => (after = send(item, after)));
  const settled = Promise.allSettled(row);
  void app.resource(sendingQueues).run<unknown>(conversationId, () => {
    turn.resolve({ ok: true });
    return Promise.race([settled, abortableDelay(patienceMs)]);
  });
  // Whoever tries again after a failure must not meet what is left of this try.
  await settled;
  return (await Promise.all(row)).find(({ ok }) => !ok) ?? { ok: true };
}

/** The one road of every message: shown and kept at once, then confirmed or marked as failed. */
export async function deliver(app: AppRuntime, message: Message, delivery: Delivery): Promise<SendOutcome> {
  const { account } = app;
  const requestId = requestIdOf(message);
  const total = (message.attachments ?? []).reduce((sum, { size_bytes }) => sum + size_bytes, 0);
  const isUpload = !delivery.post && Boolean(message.attachments?.length);
  const copy: Message = {
    ...message,
    created_at: new Date(serverNow()).toISOString(),
    delivery_status: "pending",
    refused: undefined,
    upload_progress: isUpload ? { loaded: 0, total } : undefined,
  };
  const pending = app.do.messages.showOptimisticMessage(copy, delivery);
  const unsent = app.resource(outbox);
  const signal = unsent.get(requestId)?.withdrawal.signal;

  async function post(): Promise<Message> {
    const before = await delivery.after;
    if (before?.ok === false && !isRefusal(before.error)) throw before.error;
    signal?.throwIfAborted();
    const login = app.account === account && currentLogin(app);
    if (!login) throw new Error("Требуется вход в аккаунт.");
    if (delivery.post) return delivery.post(login.accessToken);
    const isLostPoll = copy.content_kind === "poll" && !copy.pending_poll;
    if (!isUpload && !isLostPoll) return apiSendMessage(login.accessToken, copy.conversation_id, inputOf(copy));
    const { uploadMessage } = await import("./uploadMessage.ts");
    return uploadMessage(app, copy, login.accessToken, signal);
  }

  /** Null when the message's event is quicker than the answer, for which the next message need not wait. */
  function postUntilConfirmed(): Promise<Message | null> {
    return new Promise((resolve, reject) => {
      if (pending) pending.onConfirmed = () => resolve(null);
      signal?.addEventListener("abort", () => reject(signal.reason as Error));
      post().then(resolve, reject);
    });
  }

  try {
    const waitsItsTurn = !isUpload && !delivery.post && !delivery.after;
    const sent = await (waitsItsTurn
      ? app.resource(sendingQueues).run(copy.conversation_id, postUntilConfirmed)
      : postUntilConfirmed());
    // After the message's event, others may have brought a reaction or an edit that the answer would undo.
    if (sent && app.account === account && !pending?.confirmed) {
      app.do.messages.applySentMessage({ client_request_id: requestId, ...sent });
    }
    return { ok: true };
  } catch (error) {
    if (app.account !== account) return { ok: false, error };
    // Taken back by the user, or come with a page of history while the answer was lost: nothing is left to do.
    if (pending?.confirmed || !unsent.get(requestId) || hasArrived(app, requestId)) return { ok: true };
    // A chat that has gone refuses everything, and may come back.
    const refused = isRefusal(error) && Boolean(findConversation(app, copy.conversation_id));
    unsent.patch(requestId, { delivery_status: "failed", refused, upload_progress: undefined });
    return { ok: false, error };
  } finally {
    if (app.account === account) app.do.messages.dropPendingSend(requestId);
  }
}

/** The copy holds all that a request needs but the files, so one that is read after a restart goes out the same. */
export function inputOf(copy: Message): SendMessageInput {
  const { gif, pending_poll: poll } = copy;
  return {
    ...(!poll && snapshotOfMessage(copy)),
    poll,
    parts: copy.parts,
    stickerId: copy.sticker?.id,
    gif: gif && { ...gif, previewUrl: gif.preview_url, mimeType: gif.mime_type },
    voiceDurationMs: copy.voice?.duration_ms,
    replyToMessageId: copy.reply_to_message_id,
    clientRequestId: copy.client_request_id,
  };
}

function hasArrived(app: AppRuntime, requestId: string): boolean {
  const { messages } = app.slice(openConversation).get().openWindow;
  return messages.some((message) => requestIdOf(message) === requestId && !isUnsentMessage(message));
}
