import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { historyLoads } from "./historyLoads.ts";
import { holdsMessage } from "./historyWindow.ts";
import { openConversation, type ThreadViewport } from "./openConversation.ts";

type Measure = (messageId?: string) => ThreadViewport | null;

interface Reader {
  isThreadInSight(): boolean;
  isReaderAtEnd(): boolean;
}

const shownThread = defineResource("shownThread", "account", () => ({
  view: null as { generation: number; measure: Measure; reader?: Reader } | null,
}));

/** Where the reader is in the open chat: at this message's row, or at the topmost one. */
export function getViewport(app: AppRuntime, messageId?: string): ThreadViewport | null {
  const { view } = app.resource(shownThread);
  const isCurrent = view?.generation === app.slice(openConversation).get().openWindow.generation;
  return isCurrent ? view.measure(messageId) : coveredViewport(app);
}

/** Behind a page, a call or a dialog, or in another window, nobody sees what comes into the open chat. */
export function isThreadInSight(app: AppRuntime): boolean {
  return app.resource(shownThread).view?.reader?.isThreadInSight() === true;
}

/** What arrives in the open chat is seen as soon as it is drawn. */
export function isReaderAtEnd(app: AppRuntime): boolean {
  const { view } = app.resource(shownThread);
  const isCurrent = view?.generation === app.slice(openConversation).get().openWindow.generation;
  return isCurrent && view.reader?.isReaderAtEnd() === true;
}

/** Where the reader was when another page took the thread's place. Null while it shows. */
export function coveredViewport(app: AppRuntime): ThreadViewport | null {
  return (!app.resource(shownThread).view && app.slice(openConversation).get().scrollTarget?.restoreViewport) || null;
}

/**
 * For the view of the open chat, which alone can measure. It calls the returned function while its rows are still on
 * the page; if the chat stays open, its next view lands at that place.
 */
export function lendViewport(app: AppRuntime, generation: number, measure: Measure, reader?: Reader): () => void {
  const shown = app.resource(shownThread);
  const view = (shown.view = { generation, measure, reader });
  return () => {
    if (shown.view === view) shown.view = null;
    const open = app.slice(openConversation);
    const { openWindow, scrollTarget, focusMessageId } = open.get();
    if (openWindow.generation !== generation || !scrollTarget || scrollTarget.kind === "pending") return;
    // A jump that still waits for its message says where the user wants to be.
    if (focusMessageId && !holdsMessage(openWindow.messages, focusMessageId)) return;
    const viewport = measure();
    if (!viewport) return;
    const restoreViewport = viewport.isAtEnd ? undefined : viewport;
    const revision = ++app.resource(historyLoads).lastScrollRevision;
    open.set({
      scrollTarget: {
        ...scrollTarget,
        revision,
        kind: restoreViewport ? "unread" : "bottom",
        messageId: restoreViewport?.messageId,
        restoreViewport,
      },
      focusMessageId: "",
      focusMessageAnchorId: "",
    });
  };
}
