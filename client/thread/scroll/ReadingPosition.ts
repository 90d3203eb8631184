import type { ThreadViewport } from "../../conversations/history/openConversation.ts";
import { focusFoundRow } from "../body/rowFocus.ts";
import type { ThreadActions, ThreadHistory } from "../threadInputs.ts";
import { landingKey, landingMessageId, viewportToRestore } from "./landing.ts";
import { distanceToEnd, nearBottomThresholdPx, type ThreadScrollController } from "./ThreadScrollController.ts";

export interface PositionInputs {
  readonly history: ThreadHistory;
  readonly actions: ThreadActions;
  /** The thread does not follow new messages, wherever it stands. */
  readonly holdsPlace: boolean;
  /** Loaded messages wait above the rendered ones. */
  readonly hasUnrenderedMessages: boolean;
  /** Renders some more of them. */
  growTailWindow(): void;
  /** Renders all loaded messages, and every older one that arrives. */
  openTailWindow(): void;
}

const UNREAD_LANDING_PADDING_PX = 120;
const olderPageTriggerPx = 60;
const HIGHLIGHT_MS = 4600;
const FOCUS_HANDLED_MS = 250;
const FOCUS_PATIENCE_MS = 1700;

/** Decides where one view of a chat stands: where it lands, where it jumps, and when it asks for more history. */
export class ReadingPosition {
  readonly #scroll: ThreadScrollController;
  #inputs: PositionInputs | null = null;
  #landedTargetKey = "";
  #handledFocusKey = "";
  /** A focus whose message is not there yet, with the window as it was when the focus came. */
  #awaitedFocus: { key: string; messages: ThreadHistory["messages"] } | null = null;
  /** The focused message from which the user has gone on to the chat's end. */
  #lastFocusAnchorJumped = "";
  #wantsOlderHistory = false;
  #highlighted: HTMLElement | null = null;
  #highlightTimer: ReturnType<typeof setTimeout> | undefined;
  #focusTimer: ReturnType<typeof setTimeout> | undefined;
  #patienceTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(scroll: ThreadScrollController) {
    this.#scroll = scroll;
  }

  /** After every render, before the browser paints. */
  update(inputs: PositionInputs): void {
    const { messages } = this.#inputs?.history ?? {};
    const wasEndOpen = this.#scroll.endIsOpen;
    this.#inputs = inputs;
    this.#scroll.endIsOpen = inputs.history.hasNewerHistory || inputs.holdsPlace;
    // Whoever closes a search at the very end is there without having scrolled.
    if (wasEndOpen && !this.#scroll.endIsOpen) this.#scroll.followAtEnd();
    if (!inputs.history.focusMessageAnchorId) this.#lastFocusAnchorJumped = "";
    this.afterLayout();
    // A window too short to scroll would never ask by itself.
    if (messages !== inputs.history.messages) this.#tryLoadNewerHistory(inputs);
  }

  afterLayout(): void {
    const inputs = this.#inputs;
    const body = this.#scroll.shownBody;
    if (!inputs || !body) return;
    this.#scroll.syncPosition();
    if (!this.#focus(inputs)) this.#land(inputs.history);
    const fitsWithoutScroll = body.scrollHeight <= body.clientHeight + 1;
    if (inputs.hasUnrenderedMessages && fitsWithoutScroll) inputs.growTailWindow();
  }

  onHistoryGesture(): void {
    this.#scroll.noteHistoryIntent();
    this.#wantsOlderHistory = true;
    if (this.#inputs) this.#tryLoadOlderHistory(this.#inputs);
  }

  onScroll(): void {
    const inputs = this.#inputs;
    // A fling goes on long after its gesture, and may pass the top more than once.
    if (this.#scroll.syncPosition() < 0) this.#wantsOlderHistory = true;
    if (!inputs || !this.#scroll.state.settled) return;
    this.#tryLoadOlderHistory(inputs);
    this.#tryLoadNewerHistory(inputs);

    const { focusMessageId, focusMessageAnchorId: anchorId, cachedHistoryUnconfirmed } = inputs.history;
    const leavesFocus =
      anchorId && !focusMessageId && anchorId !== this.#lastFocusAnchorJumped && !cachedHistoryUnconfirmed;
    if (leavesFocus && this.#scroll.state.nearBottom) {
      this.#lastFocusAnchorJumped = anchorId;
      inputs.actions.onJumpToBottom();
    }
  }

  /** Asks again for the page that failed: the one at the end where the user is. */
  retryPage(): void {
    if (this.#inputs && !this.#tryLoadNewerHistory(this.#inputs)) this.#loadOlderPage(this.#inputs);
  }

  jumpToBottom(): void {
    this.#lastFocusAnchorJumped = this.#inputs?.history.focusMessageAnchorId ?? "";
    this.#scroll.scrollToBottom();
    // Also at the end of all that is loaded: a load under way would lead to another place.
    this.#inputs?.actions.onJumpToBottom();
  }

  jumpToMessageReference(messageId: string): void {
    if (!this.#highlightMessage(messageId)) this.#inputs?.actions.onOpenMessageReference(messageId);
  }

  /** At a message that is on screen, else at the topmost one. Null until the view has landed. */
  getViewport(messageId = ""): ThreadViewport | null {
    this.#scroll.syncPosition();
    const rows = this.#scroll.state.settled ? this.#scroll.visibleRows() : [];
    const row = rows.find((each) => each.messageId === messageId) ?? rows[0];
    if (!row) return null;
    return {
      messageId: row.messageId,
      offset: row.top,
      messageTime: row.element.dataset.messageTime ?? "",
      isAtEnd: this.#scroll.isReaderAtEnd(),
    };
  }

  stop(): void {
    for (const timer of [this.#highlightTimer, this.#focusTimer, this.#patienceTimer]) clearTimeout(timer);
    this.#handledFocusKey = "";
    this.#patienceTimer = undefined;
  }

  #land(history: ThreadHistory): void {
    const target = history.initialScrollTarget;
    if (!history.presentationReady || target?.kind === "pending") return;
    const key = landingKey(history);
    if (target?.messageId && key !== this.#landedTargetKey) {
      const topPadding = viewportToRestore(history)?.offset ?? UNREAD_LANDING_PADDING_PX;
      const landed = this.#scroll.scrollToMessage(landingMessageId(history), { placement: "top", topPadding });
      // The row is waited for as long as a load may still bring it.
      if (!landed && history.loadingMessages) return;
      this.#landedTargetKey = key;
    }
    if (!this.#scroll.state.settled) this.#scroll.scrollToBottom();
  }

  /** True while a message that was asked for, and not the landing target, decides the position. */
  #focus({ history, actions }: PositionInputs): boolean {
    const { focusMessageId, focusMessageAnchorId, focusMessageRevision } = history;
    const viewport = landingKey(history) === this.#landedTargetKey ? undefined : viewportToRestore(history);
    // A target that came while a message was in focus is spent: it must not pull the view back later.
    if (focusMessageId || focusMessageAnchorId) this.#landedTargetKey = landingKey(history);
    const targetId = focusMessageId || (this.#scroll.state.settled ? "" : focusMessageAnchorId);
    const key = `${targetId}:${focusMessageRevision}`;
    if (this.#awaitedFocus && this.#awaitedFocus.key !== key) this.#stopAwaitingFocus();
    if (!targetId || key === this.#handledFocusKey) return Boolean(targetId);

    clearTimeout(this.#focusTimer);
    if (this.#highlightMessage(targetId, viewport)) {
      this.#stopAwaitingFocus();
      this.#handledFocusKey = key;
      if (focusMessageId) this.#focusTimer = setTimeout(() => actions.onFocusMessageHandled(), FOCUS_HANDLED_MS);
      return true;
    }

    // Patience runs out only after the history that was asked for has come or failed: a slow server loses no jump.
    this.#awaitedFocus ??= { key, messages: history.messages };
    const answered = history.messages !== this.#awaitedFocus.messages || !this.#scroll.state.settled;
    if (!history.loadingMessages && (history.refreshError || (answered && !history.cachedHistoryUnconfirmed))) {
      // Before the first landing the user waits at an empty canvas.
      const patienceMs = this.#scroll.state.settled ? FOCUS_PATIENCE_MS : 0;
      this.#patienceTimer ??= setTimeout(() => {
        this.#handledFocusKey = key;
        this.#scroll.scrollToBottom();
        if (focusMessageId) actions.onFocusMessageHandled();
      }, patienceMs);
    }
    return true;
  }

  #stopAwaitingFocus(): void {
    clearTimeout(this.#patienceTimer);
    this.#patienceTimer = undefined;
    this.#awaitedFocus = null;
  }

  #highlightMessage(messageId: string, viewport?: ThreadViewport): boolean {
    const isWayBack = viewport?.messageId === messageId;
    const row = this.#scroll.scrollToMessage(
      messageId,
      isWayBack ? { placement: "top", topPadding: viewport.offset } : { placement: "center" },
    );
    const body = this.#scroll.shownBody;
    if (!row || !body) return false;
    focusFoundRow(body, row);
    clearTimeout(this.#highlightTimer);
    this.#highlighted?.removeAttribute("data-highlighted");
    this.#highlighted = row;
    row.setAttribute("data-highlighted", "");
    this.#highlightTimer = setTimeout(() => row.removeAttribute("data-highlighted"), HIGHLIGHT_MS);
    return true;
  }

  #tryLoadOlderHistory(inputs: PositionInputs): void {
    const { history, hasUnrenderedMessages, growTailWindow } = inputs;
    const body = this.#scroll.shownBody;
    if (!body || !this.#wantsOlderHistory) return;
    if (hasUnrenderedMessages) {
      // What is loaded already is rendered a screen ahead, so that scrolling never hits the top.
      if (body.scrollTop > body.clientHeight) return;
      this.#wantsOlderHistory = false;
      growTailWindow();
    } else if (body.scrollTop <= olderPageTriggerPx && history.canLoadOlderMessages && !history.loadingOlderMessages) {
      this.#loadOlderPage(inputs);
    }
  }

  #loadOlderPage({ openTailWindow, actions }: PositionInputs): void {
    this.#wantsOlderHistory = false;
    openTailWindow();
    actions.onLoadOlderMessages();
  }

  #tryLoadNewerHistory({ history, actions }: PositionInputs): boolean {
    const body = history.hasNewerHistory && this.#scroll.state.settled && this.#scroll.shownBody;
    if (!body || distanceToEnd(body) > nearBottomThresholdPx) return false;
    actions.onLoadNewerMessages();
    return true;
  }
}
