import { flushSync } from "react-dom";
import { vi } from "vitest";
import { render } from "vitest-browser-react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { chat } from "../../conversations/testing/sampleRecords.ts";
import "../../look/base.css";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime, type Handlers } from "../../runtime/runtime.ts";
import { findRow } from "../scroll/visibleRows.ts";
import type { ThreadActions, ThreadHeading, ThreadHistory, ThreadReadState, ThreadSubject } from "../threadInputs.ts";
import { ThreadInputsProvider } from "../ThreadInputsProvider.tsx";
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
  const actions = madeAtFirstUse<ThreadActions>(() => vi.fn());
  const app = { ...createAppRuntime([]), do: madeAtFirstUse<Handlers>(() => madeAtFirstUse(() => vi.fn())) };

  function Owner() {
    const now = useStore(inputs);
    return (
      <ThreadInputsProvider subject={now} heading={now} history={now} readState={now} actions={actions}>
        <ThreadPanel composer={SendButton} />
      </ThreadInputsProvider>
    );
  }

  const screen = await render(
    <AppContext value={app}>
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
    /** Its slices are real; every handler is a spy that does nothing. */
    app,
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
    /** As find in page does. Without the anchor, a row far from the screen may be gone by now. */
    async find(id: string) {
      await this.set({ focusMessageAnchorId: id });
      findRow(body(), id)?.scrollIntoView();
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

function madeAtFirstUse<T>(make: () => unknown): T {
  const made: Record<string | symbol, unknown> = {};
  return new Proxy(made, { get: (_, name) => (made[name] ??= make()) }) as T;
}

function SendButton({ followAfterSend }: ComposerSlotProps) {
  return <button onClick={followAfterSend}>Отправить</button>;
}
