import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { historyLoads } from "./historyLoads.ts";
import { holdsMessage } from "./historyWindow.ts";
import { openConversation, type ThreadViewport } from "./openConversation.ts";

type Measure = (messageId?: string) => ThreadViewport | null;

const shownThread = defineResource("shownThread", "account", () => ({
  view: null as { generation: number; measure: Measure; isReaderAtEnd(): boolean } | null,
}));

/** Where the reader is in the open chat: at this message's row, or at the topmost one. */
export function getViewport(app: AppRuntime, messageId?: string): ThreadViewport | null {
  const { view } = app.resource(shownThread);
  const isCurrent = view?.generation === app.slice(openConversation).get().openWindow.generation;
  return isCurrent ? view.measure(messageId) : coveredViewport(app);
}

/** What arrives in the open chat is seen as soon as it is drawn. */
export function isReaderAtEnd(app: AppRuntime): boolean {
  const { view } = app.resource(shownThread);
  return view?.generation === app.slice(openConversation).get().openWindow.generation && view.isReaderAtEnd();
}

/** Where the reader was when another page took the thread's place. Null while it shows. */
export function coveredViewport(app: AppRuntime): ThreadViewport | null {
  return (!app.resource(shownThread).view && app.slice(openConversation).get().scrollTarget?.restoreViewport) || null;
}

/**
 * For the view of the open chat, which alone can measure. It calls the returned function while its rows are still on
 * the page; if the chat stays open, its next view lands at that place.
 */
export function lendViewport(
  app: AppRuntime,
  generation: number,
  measure: Measure,
  isReaderAtEnd = () => false,
): () => void {
  const shown = app.resource(shownThread);
  const view = (shown.view = { generation, measure, isReaderAtEnd });
  return () => {
    if (shown.view === view) shown.view = null;
    const open = app.slice(openConversation);
    const { openWindow, scrollTarget, focusMessageId } = open.get();
    if (openWindow.generation !== generation || !scrollTarget || scrollTarget.kind === "pending") return;
    // A jump that still waits for its message says where the user wants to be.
    if (focusMessageId && !holdsMessage(openWindow.messages, focusMessageId)) return;
    const restoreViewport = measure();
    if (!restoreViewport) return;
    const revision = ++app.resource(historyLoads).lastScrollRevision;
    open.set({
      scrollTarget: {
        ...scrollTarget,
        revision,
        kind: "unread",
        messageId: restoreViewport.messageId,
        restoreViewport,
      },
      focusMessageId: "",
      focusMessageAnchorId: "",
    });
  };
}
