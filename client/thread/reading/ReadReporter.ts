import { isConfirmedMessage } from "../../records/message.ts";
import type { ThreadScrollController } from "../scroll/ThreadScrollController.ts";
import type { VisibleRow } from "../scroll/visibleRows.ts";
import type { ThreadActions, ThreadHistory, ThreadReadState } from "../threadInputs.ts";
import type { Unread } from "./useUnread.ts";

export interface ReportInputs {
  readonly history: ThreadHistory;
  readonly readState: ThreadReadState;
  readonly actions: ThreadActions;
  readonly unread: Unread;
}

const RECHECK_MS = 180;
const manualUnreadQuietMs = 1600;
const REPEAT_AFTER_MS = 1000;
const reactionAnimationMs = 760;
const READ_VISIBLE_PX = 48;
const REACTION_VISIBLE_PX = 16;

/** Tells what the user has really had on screen: messages, mentions and reactions. */
export class ReadReporter {
  readonly #scroll: ThreadScrollController;
  #inputs: ReportInputs | null = null;
  /** When each read or mention was last reported. */
  readonly #reportedAt = new Map<string, number>();
  readonly #animatingReactions = new Map<string, ReturnType<typeof setTimeout>>();
  #readQuietUntil = 0;
  #frame = 0;
  #recheck: ReturnType<typeof setTimeout> | undefined;

  constructor(scroll: ThreadScrollController) {
    this.#scroll = scroll;
  }

  update(inputs: ReportInputs): void {
    // What the user has just marked unread is still on screen, and must not be read away at once.
    if (this.#inputs && inputs.readState.manualUnreadVersion > this.#inputs.readState.manualUnreadVersion) {
      this.#readQuietUntil = performance.now() + manualUnreadQuietMs;
      inputs.unread.onReadReported("");
    }
    this.#inputs = inputs;
    this.checkSoon();
  }

  /** Twice, since a block that has just come on screen is laid out a frame late. */
  checkSoon(): void {
    this.#cancelChecks();
    if (!this.#inputs) return;
    // Then a jump has skipped nothing.
    if (!hasUnseen(this.#inputs)) this.#scroll.jumped = false;
    else {
      this.#frame = requestAnimationFrame(() => this.check());
      this.#recheck = setTimeout(() => this.check(), RECHECK_MS);
    }
  }

  isThreadInSight(): boolean {
    return this.#inputs?.readState.foregroundActive === true;
  }

  /** The first unread message is on screen or right below it, or all has been read, or will be at the end. */
  isAtReadingPlace(): boolean {
    const { history, unread } = this.#inputs ?? {};
    if (!history || !unread?.nextId || this.#scroll.isReaderAtEnd()) return true;
    const next = history.messages.findIndex(({ id }) => id === unread.nextId);
    const around = [unread.nextId, history.messages[next - 1]?.id];
    return this.#scroll.visibleRows().some(({ messageId }) => around.includes(messageId));
  }

  /** So that a new message is read as it comes. */
  isReaderAtEnd(): boolean {
    const inputs = this.#seenInputs();
    if (!inputs || !this.#mayRead(inputs) || !this.#scroll.shownBody) return false;
    return this.#scroll.isReaderAtEnd();
  }

  check(): void {
    const inputs = this.#seenInputs();
    if (!inputs) return;
    if (this.isAtReadingPlace()) this.#scroll.jumped = false;
    const mayRead = !this.#scroll.jumped && this.#mayRead(inputs);
    if (inputs.readState.unreadCount > 0 && mayRead) this.#markVisibleUnreadRead(inputs);
    if (inputs.unread.mentionIds.length > 0) this.#markVisibleMentionsRead(inputs);
    this.#reportVisibleReactionNotifications(inputs);
    this.#animateReactions(inputs);
  }

  stop(): void {
    this.#cancelChecks();
    this.#animatingReactions.forEach((timer) => clearTimeout(timer));
    this.#animatingReactions.clear();
  }

  #seenInputs(): ReportInputs | null {
    const isReady = this.#inputs?.history.presentationReady && this.#scroll.state.settled;
    // On the way to an end that is still being loaded, nobody looks at what lies between.
    const isPassing = this.#scroll.state.mode === "following" && this.#scroll.endIsOpen;
    return isReady && !isPassing && this.isThreadInSight() ? this.#inputs : null;
  }

  #mayRead({ history }: ReportInputs): boolean {
    return !history.cachedHistoryUnconfirmed && !history.isCatchingUp && performance.now() >= this.#readQuietUntil;
  }

  #cancelChecks(): void {
    cancelAnimationFrame(this.#frame);
    clearTimeout(this.#recheck);
  }

  #markVisibleUnreadRead({ history, unread, actions }: ReportInputs): void {
    const seen = this.#scroll.visibleRows().filter((row) => this.#isSeen(row, READ_VISIBLE_PX));
    const seenIds = new Set(seen.map((row) => row.messageId));
    // At the very end all is read, also when the unread part begins before the loaded messages.
    const newestId = this.#scroll.isScrolledToBottom()
      ? history.messages.findLast((message) => seenIds.has(message.id) && isConfirmedMessage(message))?.id
      : unread.remainingIds.findLast((id) => seenIds.has(id));
    if (!newestId || !this.#claim(`read:${newestId}`)) return;
    unread.onReadReported(newestId);
    actions.onMarkReadUpTo(newestId);
  }

  #markVisibleMentionsRead({ unread: { mentionIds }, actions }: ReportInputs): void {
    const visibleIds = this.#scroll.visibleRows().map((row) => row.messageId);
    const ids = visibleIds.filter((id) => mentionIds.includes(id) && this.#claim(`mention:${id}`));
    if (ids.length > 0) actions.onMarkMentionsRead(ids);
  }

  #reportVisibleReactionNotifications({ readState, actions }: ReportInputs): void {
    const seen = readState.unseenReactionNotifications.filter((notice) => this.#visibleStrip(notice.message_id));
    if (seen.length > 0) actions.onReactionNotificationsVisible(seen.map((notice) => notice.id));
  }

  #animateReactions({ readState, actions }: ReportInputs): void {
    const groups = Map.groupBy(
      readState.reactionAnimationNotifications,
      (notice) => `${notice.message_id}:${notice.emoji}`,
    );
    for (const [key, [first, ...others]] of groups) {
      const strip = first && !this.#animatingReactions.has(key) && this.#visibleStrip(first.message_id);
      if (!strip) continue;
      const chip = strip.querySelector(`[data-reaction="${CSS.escape(first.emoji)}"]`);
      chip?.setAttribute("data-arriving", "");
      const finish = () => {
        chip?.removeAttribute("data-arriving");
        this.#animatingReactions.delete(key);
        actions.onReactionAnimationsPlayed([first, ...others].map((notice) => notice.id));
      };
      this.#animatingReactions.set(key, setTimeout(finish, reactionAnimationMs));
    }
  }

  #visibleStrip(messageId: string): Element | null {
    const row = this.#scroll.visibleRows().find((each) => each.messageId === messageId);
    const strip = row?.element.querySelector(".reactions");
    if (!row || !strip) return null;
    const { top, bottom } = strip.getBoundingClientRect();
    const bodyTop = row.element.getBoundingClientRect().top - row.top;
    return this.#isSeen({ top: top - bodyTop, bottom: bottom - bodyTop }, REACTION_VISIBLE_PX) ? strip : null;
  }

  /** Half of it is on screen, or `enough` pixels. */
  #isSeen({ top, bottom }: Pick<VisibleRow, "top" | "bottom">, enough: number): boolean {
    const shown = Math.min(bottom, this.#scroll.shownBody?.clientHeight ?? 0) - Math.max(top, 0);
    return bottom > top && shown >= Math.min((bottom - top) / 2, enough);
  }

  /** False when the same was reported within the last second. */
  #claim(report: string): boolean {
    const now = performance.now();
    if (now - (this.#reportedAt.get(report) ?? -Infinity) < REPEAT_AFTER_MS) return false;
    this.#reportedAt.set(report, now);
    return true;
  }
}

function hasUnseen({ readState, unread }: ReportInputs): boolean {
  const { unseenReactionNotifications: reactions, reactionAnimationNotifications: animations } = readState;
  return readState.unreadCount > 0 || unread.mentionIds.length + reactions.length + animations.length > 0;
}
