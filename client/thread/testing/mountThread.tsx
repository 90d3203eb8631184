import { flushSync } from "react-dom";
import { vi } from "vitest";
import { render } from "vitest-browser-react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { chat } from "../../conversations/testing/sampleRecords.ts";
import "../../look/base.css";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { findRow } from "../scroll/visibleRows.ts";
import {
  ThreadActionsContext,
  ThreadHeadingContext,
  ThreadHistoryContext,
  ThreadReadStateContext,
  ThreadSubjectContext,
  type ThreadActions,
  type ThreadHeading,
  type ThreadHistory,
  type ThreadReadState,
  type ThreadSubject,
} from "../threadInputs.ts";
import { ThreadPanel, type ComposerSlotProps } from "../ThreadPanel.tsx";

type Inputs = ThreadSubject & ThreadHeading & ThreadHistory & ThreadReadState;

const READY: Inputs = {
  activeConversation: chat(),
  threadConversationId: "chat",
  threadRevision: 1,
  currentUserId: "me",
  assetToken: "",
  canDeleteMessagesForEveryone: false,
  composerEnabled: true,
  formatMessageSender: (message) => message.sender_id,
  title: "Чат",
  subtitle: "",
  statusLabel: "",
  typingLabel: "",
  messages: [],
  initialScrollTarget: { conversationId: "chat", revision: 1, kind: "bottom" },
  initialHistoryState: "ready",
  presentationReady: true,
  cachedHistoryUnconfirmed: false,
  loadingMessages: false,
  showLoadingSkeleton: false,
  refreshError: "",
  canLoadOlderMessages: false,
  loadingOlderMessages: false,
  historyLoadError: "",
  hasNewerHistory: false,
  focusMessageId: "",
  focusMessageAnchorId: "",
  focusMessageRevision: 0,
  unreadCount: 0,
  oldestUnreadMessageId: "",
  manualUnreadVersion: 0,
  unreadMentionsCount: 0,
  oldestUnreadMentionMessageId: "",
  unseenReactionNotifications: [],
  reactionAnimationNotifications: [],
  foregroundActive: true,
};

/** The panel, 600 px high, under an owner that does nothing but what the test tells it. */
export async function mountThread(first: Partial<Inputs>) {
  const inputs = createStore<Inputs>(() => ({ ...READY, ...first }));
  const calls: Record<string | symbol, unknown> = {};
  const actions = new Proxy(calls, { get: (_, name) => (calls[name] ??= vi.fn()) }) as unknown as ThreadActions;

  function Owner() {
    const now = useStore(inputs);
    return (
      <ThreadActionsContext value={actions}>
        <ThreadSubjectContext value={now}>
          <ThreadHeadingContext value={now}>
            <ThreadHistoryContext value={now}>
              <ThreadReadStateContext value={now}>
                <ThreadPanel composer={SendButton} />
              </ThreadReadStateContext>
            </ThreadHistoryContext>
          </ThreadHeadingContext>
        </ThreadSubjectContext>
      </ThreadActionsContext>
    );
  }

  const screen = await render(
    <AppContext value={createAppRuntime([])}>
      <Owner />
    </AppContext>,
  );
  const frame = screen.container;
  frame.style.cssText = "display: flex; width: 700px; height: 600px";
  const body = () => frame.querySelector(".threadBody") as HTMLElement;
  await document.fonts.ready;
  await frames();

  return {
    actions: vi.mocked(actions),
    frame,
    body,
    row: (id: string) => findRow(body(), id),
    rowCount: () => frame.querySelectorAll(".messageRow").length,
    gap: () => Math.round(body().scrollHeight - body().scrollTop - body().clientHeight),
    /** From the top of the body to the bottom edge of a row. */
    offset: (id: string) =>
      (findRow(body(), id)?.getBoundingClientRect().bottom ?? NaN) - body().getBoundingClientRect().top,
    async set(change: Partial<Inputs>) {
      flushSync(() => inputs.setState(change));
      await frames();
    },
    async wheel(deltaY: number) {
      body().dispatchEvent(new WheelEvent("wheel", { deltaY }));
      body().scrollTop += deltaY;
      await frames();
    },
  };
}

/** Long enough for skipped blocks to be laid out and for the thread to answer. */
export async function frames(): Promise<void> {
  for (let count = 0; count < 5; count++) await new Promise(requestAnimationFrame);
}

function SendButton({ followAfterSend }: ComposerSlotProps) {
  return <button onClick={followAfterSend}>Отправить</button>;
}
