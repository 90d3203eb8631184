import { apiGetOrCreateDiscussion, apiRenameDiscussion } from "../../core/endpoints/discussions.ts";
import { apiGetGroup } from "../../core/endpoints/groups.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { isMessage, type Message } from "../../records/message.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import { soundMessage } from "../../records/soundRecords.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { composerState } from "../drafts/composerState.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { openConversation } from "../history/openConversation.ts";
import { threadCache } from "../history/threadCache.ts";
import { getViewport } from "../history/threadViewport.ts";
import { findConversation } from "../list/conversationList.ts";
import { clearDiscussionStep, isOnStepOf, pushDiscussionStep } from "./discussionHistory.ts";
import { type DiscussionEntry, openDiscussionState } from "./openDiscussionState.ts";

export interface DiscussionTarget {
  readonly parentChannelId: string;
  readonly sourcePostId: string;
  readonly targetCommentId?: string;
}

export interface NewThread {
  readonly title: string;
  /** The same for every try, so that there is one thread. */
  readonly requestId: string;
}

export interface DiscussionHandlers {
  /** `restored` is the entry of a step that the browser's history has come back to. */
  openDiscussion(target: DiscussionTarget, intent: number, restored?: DiscussionEntry): Promise<void>;
  /** Starts a thread under a message of a group and opens it. A failure is the caller's to show. */
  createDiscussion(target: DiscussionTarget, thread: NewThread): Promise<void>;
  /** Replaces the title of that revision, and no newer one. A failure is the caller's to show. */
  renameOpenDiscussion(title: string, revision?: number): Promise<void>;
  returnFromDiscussion(): Promise<void>;
  /** Reads the open discussion and its post again, and leaves it when it is gone. */
  refreshDiscussionSource(): Promise<void>;
  leaveLostDiscussion(): Promise<void>;
}

const DRAFT_NOT_SAVED = "Не удалось сохранить черновик комментария. Попробуйте ещё раз.";

export function createDiscussionHandlers(app: AppRuntime): DiscussionHandlers {
  const state = app.slice(openDiscussionState);
  const { beginNavigationIntent, isNavigationIntentCurrent } = app.do.navigation;
  let refreshGeneration = 0;

  function openEntry(): DiscussionEntry | undefined {
    const entry = state.get().shownDiscussion?.entry;
    return entry?.discussionId === app.slice(openConversation).get().activeConversationId ? entry : undefined;
  }

  async function enter(
    target: DiscussionTarget,
    intent: number,
    { restored, thread }: { restored?: DiscussionEntry; thread?: NewThread },
  ) {
    const login = currentLogin(app);
    if (!login) return;
    const { parentChannelId, sourcePostId, targetCommentId: targetMessageId } = target;
    const upsertAnswer = app.do.conversations.expectConversation();
    const body = thread && { title: thread.title, client_request_id: thread.requestId };
    const context = await apiGetOrCreateDiscussion(login.accessToken, parentChannelId, sourcePostId, true, body);
    if (!login.isCurrent() || !isNavigationIntentCurrent(intent)) return;
    const { id } = context.conversation;
    upsertAnswer(context.conversation);
    const held = openEntry();
    const entry = held?.discussionId === id ? held : (restored ?? entryFromHere(app, id, target));
    if (!isOnStepOf(entry)) pushDiscussionStep(entry);
    state.set({ shownDiscussion: { entry, post: soundPost(context.post) } });
    await app.do.opening.openListConversation(id, { messageNavigationIntent: intent, targetMessageId });
  }

  /** A chat that is listed opens at once, also without a network. */
  async function showParent(entry: DiscussionEntry, intent: number, targetMessageId?: string) {
    const { parentChannelId, parentViewport: restoreViewport, parentSidebar } = entry;
    const login = currentLogin(app);
    if (login && !findConversation(app, parentChannelId)) {
      const details = await apiGetGroup(login.accessToken, parentChannelId).catch((error: unknown) =>
        console.warn("[discussions] the parent chat was not read", error),
      );
      if (!login.isCurrent() || !isNavigationIntentCurrent(intent)) return;
      if (details) app.do.conversations.upsertConversation(details.conversation);
    }
    state.set({ shownDiscussion: null });
    if (isOnStepOf(entry)) history.back();
    else clearDiscussionStep();
    app.do.navigation.turnList(parentSidebar);
    if (findConversation(app, parentChannelId)) {
      const options = { messageNavigationIntent: intent, targetMessageId, restoreViewport };
      return app.do.opening.selectConversation(parentChannelId, options);
    }
    app.do.opening.closeConversation();
    app.do.navigation.showPhonePane("list");
    app.do.status.setNotice("Чат больше недоступен");
  }

  async function isDraftSafe(discussionId: string): Promise<boolean> {
    const hasFailed = () => app.slice(composerState).get().draftStorageError !== "";
    await (hasFailed() ? app.do.drafts.retryDraftStorage() : app.do.drafts.saveComposerDraftNow());
    return !hasFailed() || !app.resource(draftStore).getConversation(discussionId);
  }

  const discussions: DiscussionHandlers = {
    async openDiscussion(target, intent, restored) {
      const login = currentLogin(app);
      const endWait = app.do.history.awaitOpening(intent);
      try {
        await enter(target, intent, { restored });
      } catch (error) {
        if (login?.isCurrent() && isNavigationIntentCurrent(intent)) {
          app.do.status.showFailedAction(error, "Не удалось открыть комментарии");
        }
      } finally {
        endWait();
      }
    },

    createDiscussion: (target, thread) => enter(target, beginNavigationIntent(), { thread }),

    async renameOpenDiscussion(title, revision = 0) {
      const login = currentLogin(app);
      const thread = findConversation(app, app.slice(openConversation).get().activeConversationId);
      if (!login || !thread?.discussion) return;
      const upsertAnswer = app.do.conversations.expectConversation();
      try {
        const context = await apiRenameDiscussion(login.accessToken, thread.id, title, revision);
        if (login.isCurrent()) upsertAnswer(context.conversation);
      } catch (error) {
        if (hasErrorStatus(error, 409)) await discussions.refreshDiscussionSource();
        // An earlier try may have arrived, and only its answer was lost.
        if (findConversation(app, thread.id)?.title !== title) throw error;
      }
    },

    async returnFromDiscussion() {
      const entry = openEntry();
      const login = currentLogin(app);
      if (!entry || !login) return;
      const intent = beginNavigationIntent();
      const mayLeave = await isDraftSafe(entry.discussionId);
      if (!login.isCurrent() || !isNavigationIntentCurrent(intent)) return;
      if (mayLeave) await showParent(entry, intent, entry.sourcePostId);
      else app.do.status.setErrorText(DRAFT_NOT_SAVED);
    },

    async refreshDiscussionSource() {
      const entry = openEntry();
      const login = currentLogin(app);
      if (!entry || !login) return;
      const generation = ++refreshGeneration;
      const isCurrent = () => generation === refreshGeneration && login.isCurrent() && openEntry() === entry;
      const upsertAnswer = app.do.conversations.expectConversation();
      try {
        const context = await apiGetOrCreateDiscussion(login.accessToken, entry.parentChannelId, entry.sourcePostId);
        if (!isCurrent()) return;
        upsertAnswer(context.conversation);
        const post = soundPost(context.post);
        state.set(({ shownDiscussion: held }) => ({
          shownDiscussion: { entry, post: post && keepIfSame(held?.post, post) },
        }));
      } catch (error) {
        if (!isCurrent()) return;
        if (hasErrorStatus(error, 403, 404)) await discussions.leaveLostDiscussion();
        else console.warn("[discussions] the post was not read again", String(error));
      }
    },

    async leaveLostDiscussion() {
      const entry = openEntry();
      if (!entry) return;
      app.do.status.setNotice("Комментарии больше недоступны");
      await showParent(entry, beginNavigationIntent());
      // What was written there stays: comments that were switched off may be switched on again.
      app.resource(threadCache).invalidateCachedWindow(entry.discussionId);
      app.do.conversations.removeFromList(entry.discussionId);
    },
  };
  return discussions;
}

export function entryFromHere(
  app: AppRuntime,
  discussionId: string,
  { parentChannelId, sourcePostId }: DiscussionTarget,
): DiscussionEntry {
  const { sidebarFilter, sidebarScope } = app.slice(navigation).get();
  const viewport = getViewport(app, sourcePostId);
  const parentViewport = viewport?.messageId === sourcePostId ? viewport : null;
  return {
    discussionId,
    parentChannelId,
    sourcePostId,
    parentViewport,
    parentSidebar: { sidebarFilter, sidebarScope },
  };
}

function soundPost(post: unknown): Message | undefined {
  return isMessage(post) ? soundMessage(post) : undefined;
}
