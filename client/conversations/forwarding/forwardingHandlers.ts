import { apiGetPoll } from "../../core/endpoints/polls.ts";
import { messageShareUrl } from "../../core/links/appLinks.ts";
import { type ComposerSnapshot, EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { isConfirmedMessage, isVisibleMessage, type Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, isConnected, type Login } from "../../session/login.ts";
import { currentSession } from "../../session/sessionState.ts";
import { type DraftContent, draftId, draftOf, type StagedForward } from "../drafts/composerDraft.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";
import { sendInRow } from "../sending/delivery.ts";
import { STILL_FORWARDING } from "../sending/enteredDraft.ts";
import type { OutgoingContent } from "../sending/outgoing.ts";
import { typingSignal } from "../sending/typingSignal.ts";
import { buildOptimisticForward } from "./forwardCopy.ts";
import { forwardOneMessage } from "./forwardOneMessage.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    forward: { readonly messages: readonly Message[] };
  }
}

/** A forward waits in its target chat as a draft of its own, so it outlives a failure and a restart. */
export interface ForwardingHandlers {
  /** Opens the list entry, with the messages waiting in its composer. */
  stageForwardMessages(messages: readonly Message[], entryId: string): Promise<void>;
  /** The note, then the messages one by one. It stops at a failure, and goes on from there the next time. */
  sendStagedForward(conversationId: string): Promise<boolean>;
  cancelPendingForward(conversationId: string): Promise<void>;
  /** Gives the field back to a forward that failed while one wrote something else. */
  resumePendingForward(conversationId: string): Promise<void>;
}

const NOTE_FAILED = "Не удалось отправить комментарий.";
const FORWARD_FAILED = "Не удалось переслать сообщения. Попробуйте ещё раз.";

export function createForwardingHandlers(app: AppRuntime): ForwardingHandlers {
  const openId = () => app.slice(openConversation).get().activeConversationId;
  const stagedIn = (chatId: string) => app.resource(draftStore).getConversation(draftId(chatId, "forward"));
  const store = (chatId: string, draft: DraftContent | null) =>
    app.do.drafts.replaceDraft(draftId(chatId, "forward"), draft);

  function forwardable(messages: readonly Message[]): Message[] {
    const usable = sortUniqueMessages(messages.filter((one) => isVisibleMessage(one) && isConfirmedMessage(one)));
    if (usable.length === 0) app.do.status.setErrorText("Нет сообщений, доступных для пересылки.");
    return usable;
  }

  /** A poll that names its voters, or one for a single reader, goes as a link to where it is. */
  async function contentOf(login: Login, source: Message, copy: Message, isForMany: boolean): Promise<OutgoingContent> {
    const post = (accessToken: string) => forwardOneMessage(app, accessToken, source, copy);
    if (source.content_kind !== "poll") return { kind: "forward", copy, post };
    const { anonymous } = await apiGetPoll(login.accessToken, source.conversation_id, source.id);
    if (anonymous && isForMany) return { kind: "forward", copy, post };
    return { kind: "text", body: messageShareUrl(source.conversation_id, source.id) };
  }

  /** Resolves to the text of the failure that stopped it, or to the empty text. */
  async function sendAll(login: Login, targetId: string, { body, mentions }: DraftContent, forward: StagedForward) {
    const user = currentSession(app)?.user;
    if (!user) return FORWARD_FAILED;
    const hasNote = body.trim() !== "";
    const noteId = forward.triedNote?.body === body ? forward.triedNote.requestId : newClientRequestId();
    // Asked now: the chat may be out of the list for a moment later on.
    const isForMany = ["group", "channel"].includes(findConversation(app, targetId)?.type ?? "");
    let { queue } = forward;
    let failureText = hasNote ? NOTE_FAILED : FORWARD_FAILED;

    /** Each step is on the device before the next request, so that a restart repeats nothing under a new id. */
    async function advance(change: Partial<StagedForward>, note?: ComposerSnapshot) {
      const staged = stagedIn(targetId);
      // The chat may have been removed, and its drafts with it.
      if (!login.isCurrent() || !staged?.forward) throw new Error("The forward was given up");
      const left = { ...staged.forward, ...change };
      await store(targetId, left.queue.length > 0 ? { ...staged, ...note, forward: left } : null);
    }

    try {
      const sentAtRevision = app.resource(draftStore).draftRevision(targetId);
      void advance({ triedNote: { body, requestId: noteId }, error: "", sentAtRevision });
      const note = { message: null, requestId: noteId };
      await sendInRow(app, targetId, hasNote ? [note, ...queue] : queue, async ({ message, requestId }, after) => {
        const content: OutgoingContent = message
          ? await contentOf(login, message, buildOptimisticForward(user, targetId, message, requestId), isForMany)
          : { kind: "text", body, mentions };
        const outgoing = { ...content, clientRequestId: requestId, keptByCaller: true, after };
        const outcome = await app.do.sending.sendMessage(targetId, outgoing);
        // It stops those after it, too.
        if (!outcome.ok) throw outcome.error;
        failureText = FORWARD_FAILED;
        queue = queue.filter((one) => one.requestId !== requestId);
        await advance({ triedNote: undefined, queue }, EMPTY_SNAPSHOT);
        return outcome;
      });
      return "";
    } catch (error) {
      return describeFailure(error, failureText);
    }
  }

  return {
    async stageForwardMessages(messages, entryId) {
      const login = currentLogin(app);
      const usable = forwardable(messages);
      const sourceId = openId();
      if (!login || usable.length === 0) return;
      // Only opening tells which chat an entry stands for: that of a person in a space may not exist yet.
      if (!(await app.do.opening.openListConversation(entryId)) || !login.isCurrent()) return;
      const targetId = openId();
      const held = stagedIn(targetId);
      if (targetId === sourceId) return;
      if (held?.place === "sending") return app.do.status.setNotice(STILL_FORWARDING);

      const queue = held?.forward?.queue ?? [];
      const isStaged = ({ id, conversation_id }: Message) =>
        queue.some(({ message }) => message.id === id && message.conversation_id === conversation_id);
      const added = usable
        .filter((one) => !isStaged(one))
        .map((message) => ({ message, requestId: newClientRequestId() }));
      const forward = { ...held?.forward, queue: [...queue, ...added], error: "" };
      await store(targetId, draftOf(held ?? EMPTY_SNAPSHOT, { mode: "forward", forward }));
    },

    async sendStagedForward(targetId) {
      const { account } = app;
      const login = currentLogin(app);
      const staged = stagedIn(targetId);
      if (!login || !staged?.forward || staged.place === "sending") return false;

      app.resource(typingSignal).stop(targetId);
      void store(targetId, { ...staged, place: "sending" });
      const isUntouched = app.do.drafts.watchComposer(targetId);
      const error = await sendAll(login, targetId, staged, staged.forward);
      if (app.account !== account) return false;
      if (error) {
        const left = stagedIn(targetId);
        const place = isUntouched() ? undefined : "aside";
        if (left?.forward) void store(targetId, { ...left, place, forward: { ...left.forward, error } });
        if (openId() !== targetId && login.isCurrent()) app.do.status.setErrorText(FORWARD_FAILED);
        return false;
      }
      app.do.status.setStatusText("Сообщения пересланы.");
      if (!isConnected(app)) void app.do.listLoading.refreshConversationList();
      return true;
    },

    async resumePendingForward(targetId) {
      app.do.drafts.openDraft(draftId(targetId, "forward"));
      app.do.drafts.focusComposer();
    },

    async cancelPendingForward(targetId) {
      const staged = stagedIn(targetId);
      if (!staged || staged.place === "sending") return;
      app.do.drafts.focusComposer();
      await store(targetId, null);
    },
  };
}
