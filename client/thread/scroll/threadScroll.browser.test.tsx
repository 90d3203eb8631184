import { describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { chat, message, messages, unsent } from "../../conversations/testing/sampleRecords.ts";
import type { Message } from "../../records/message.ts";
import { frames, mountThread } from "../testing/mountThread.tsx";

type Thread = Awaited<ReturnType<typeof mountThread>>;

const unreadTarget = (messageId: string) =>
  ({ conversationId: "chat", revision: 1, kind: "unread", messageId }) as const;
const focusOn = (id: string) => ({ focusMessageId: id, focusMessageAnchorId: id, focusMessageRevision: 1 });
const jumpButton = () => page.getByRole("button", { name: "К последним сообщениям" });

/** Rows of very different heights, so that no estimate of a block is right. */
function uneven(first: number, last: number): Message[] {
  return messages(first, last).map((each, index) => ({
    ...each,
    body: "слово ".repeat(1 + ((index * 37) % 11) ** 2).trim(),
  }));
}

/** A row on screen, and a check that it still stands where it stood. */
function watchPlace(thread: Thread, loaded: readonly Message[]) {
  const isLaidOut = ({ id }: Message) => thread.row(id)?.checkVisibility({ contentVisibilityAuto: true });
  const id = loaded.find((each) => isLaidOut(each) && thread.offset(each.id) > 150)?.id ?? "";
  const offset = thread.offset(id);
  return { id, expectMoved: (by = 0) => expect(Math.abs(thread.offset(id) - offset - by)).toBeLessThan(1.5) };
}

describe("following", () => {
  test("opens at the end with a screenful, and stays there while messages come and sizes change", async () => {
    let loaded = messages(1, 5000);
    const thread = await mountThread({ messages: loaded });
    expect(thread.gap()).toBe(0);
    expect(thread.rowCount()).toBeLessThan(30);

    for (let number = 5001; number < 5060; number += 10) {
      await thread.set({ messages: (loaded = [...loaded, ...uneven(number, number + 9)]) });
      expect(thread.gap()).toBe(0);
    }
    expect(thread.rowCount()).toBeLessThan(50);

    for (const size of [{ height: "300px" }, { width: "400px" }, { height: "700px", width: "900px" }]) {
      Object.assign(thread.frame.style, size);
      await frames();
      expect(thread.gap()).toBe(0);
    }
    // Photos that shrink with the window pull the place back.
    thread.frame.style.width = "500px";
    thread.body().scrollTop -= 200;
    await frames();
    expect(thread.gap()).toBe(0);
    await expect.element(jumpButton()).not.toBeInTheDocument();
  });

  test("a turn of the wheel upwards detaches, even within reach of the end; only scrolling down follows again", async () => {
    const thread = await mountThread({ messages: messages(1, 20) });
    await thread.wheel(-20);
    const before = thread.offset("m20");
    await thread.set({ messages: messages(1, 23) });
    expect(thread.offset("m20")).toBe(before);

    await thread.wheel(thread.gap() - 30);
    await thread.set({ messages: messages(1, 26) });
    expect(thread.gap()).toBe(0);
  });

  test("a search that has led to the last screen holds it there only while it is open", async () => {
    const thread = await mountThread({ messages: messages(1, 50) });
    thread.app.slice(openConversation).set({ focusMessageAnchorId: "m49" });
    thread.app.slice(threadModes).set({ threadSearchOpen: true });
    await thread.set(focusOn("m49"));
    await thread.set({ focusMessageId: "", messages: messages(1, 51) });
    expect(thread.gap()).toBeGreaterThan(0);
    await thread.wheel(500);

    thread.app.slice(threadModes).set({ threadSearchOpen: false });
    await thread.set({ messages: messages(1, 54) });
    expect(thread.gap()).toBe(0);
  });

  test("neither a tap nor a key inside a message stops it, but find in page does; sending brings it back", async () => {
    const thread = await mountThread({ messages: messages(1, 20) });
    for (const type of ["touchstart", "touchend"]) thread.body().dispatchEvent(new Event(type));
    const arrowUp = new KeyboardEvent("keydown", { key: "ArrowUp", bubbles: true });
    thread.row("m20")?.firstElementChild?.dispatchEvent(arrowUp);
    await thread.set({ messages: messages(1, 24) });
    expect(thread.gap()).toBe(0);

    thread.row("m3")?.scrollIntoView();
    await thread.set({ messages: messages(1, 25) });
    expect(thread.offset("m3")).toBeGreaterThan(0);

    await page.getByRole("button", { name: "Отправить" }).click();
    await thread.set({ messages: messages(1, 27) });
    expect(thread.gap()).toBe(0);
  });

  test("the end of a window that stops short asks for the next page, and does not run through it", async () => {
    const thread = await mountThread({
      messages: messages(1, 40),
      hasNewerHistory: true,
      initialScrollTarget: unreadTarget("m5"),
    });
    await thread.wheel(5000);
    expect(thread.actions.onLoadNewerMessages).toHaveBeenCalled();
    const before = thread.offset("m40");
    await thread.set({ messages: messages(1, 90), hasNewerHistory: false });
    expect(thread.offset("m40")).toBe(before);
  });
});

describe("reading history", () => {
  test("scrolling up through rendered, unrendered and skipped rows moves them by exactly what was scrolled", async () => {
    const loaded = uneven(1, 300);
    const thread = await mountThread({ messages: loaded });
    for (let turn = 0; turn < 25; turn++) {
      const place = watchPlace(thread, loaded);
      await thread.wheel(-350);
      place.expectMoved(350);
    }
    expect(thread.rowCount()).toBeLessThan(300);
  });

  test("far from the end, a long jump finds its place and scrolling on into a skipped chapter is exact", async () => {
    const loaded = uneven(1, 1300);
    const thread = await mountThread({ messages: loaded, initialScrollTarget: unreadTarget("m1") });
    await thread.find("m812");
    const nearby = loaded.slice(760, 830);
    for (let turn = 0; turn < 8; turn++) {
      const place = watchPlace(thread, nearby);
      await thread.wheel(-350);
      // Rows above may just have been drawn, which is offset before it is painted.
      await vi.waitFor(() => place.expectMoved(350), 10_000);
    }
    const place = watchPlace(thread, nearby);
    await thread.set({ messages: loaded.slice(500) });
    place.expectMoved();
  });

  test("an older page is asked for once, and arrives without a jump although the user has scrolled on", async () => {
    const loaded = uneven(101, 115);
    const thread = await mountThread({ messages: loaded, canLoadOlderMessages: true });
    thread.actions.onLoadOlderMessages.mockImplementation(
      () => void queueMicrotask(() => thread.set({ loadingOlderMessages: true })),
    );
    // The first turn draws the rows that have not been needed yet.
    for (const deltaY of [-5000, -5000, -100]) await thread.wheel(deltaY);
    expect(thread.actions.onLoadOlderMessages).toHaveBeenCalledOnce();

    await thread.wheel(140);
    const place = watchPlace(thread, loaded);
    await thread.set({ messages: [...uneven(1, 100), ...loaded], loadingOlderMessages: false });
    place.expectMoved();
    expect(thread.rowCount()).toBe(115);
  });

  test("the place outlives edits above it, the loss of rows on screen, and a change of the text size", async () => {
    const loaded = uneven(1, 100);
    const thread = await mountThread({ messages: loaded, initialScrollTarget: unreadTarget("m50") });
    const place = watchPlace(thread, loaded);
    const kept = loaded.slice(loaded.findIndex(({ id }) => id === place.id));
    await thread.set({ messages: [...uneven(1, 40).map((each) => ({ ...each, body: "иначе" })), ...kept] });
    place.expectMoved();

    thread.frame.style.setProperty("--message-text-size", "20px");
    await frames();
    expect(thread.offset(place.id)).toBeGreaterThan(0);
    expect(thread.offset(place.id)).toBeLessThan(500);
  });
});

describe("landing and jumping", () => {
  test("lands 120 px above the first unread message, once; a new view lands afresh", async () => {
    const unread = { unreadCount: 150, oldestUnreadMessageId: "m151", initialScrollTarget: unreadTarget("m151") };
    const thread = await mountThread({ messages: uneven(1, 300), ...unread });
    const top = () => thread.offset("m151") - (thread.row("m151")?.offsetHeight ?? 0);
    expect(Math.abs(top() - 120)).toBeLessThan(1.5);
    expect(thread.row("m151")?.previousElementSibling?.textContent).toBe("Непрочитанные сообщения");

    await thread.wheel(100);
    await thread.set({ messages: uneven(1, 301), initialScrollTarget: unreadTarget("m151") });
    expect(Math.abs(top() - 20)).toBeLessThan(1.5);
    await thread.set({ threadRevision: 2 });
    expect(Math.abs(top() - 120)).toBeLessThan(1.5);
  });

  test.each([
    ["ends before the chat does", { hasNewerHistory: true }],
    ["may be behind the chat", { cachedHistoryUnconfirmed: true }],
  ])("marks nothing as unread in a window that %s and lacks the first unread message", async (_, inputs) => {
    const unread = { unreadCount: 3, oldestUnreadMessageId: "m900" };
    const thread = await mountThread({ messages: messages(1, 50), ...unread, ...focusOn("m20"), ...inputs });
    expect(thread.body().ariaBusy).toBe("false");
    expect(thread.frame.querySelector(".unreadDivider")).toBeNull();
  });

  test.each([
    ["a cached window, whose load would lead elsewhere", { cachedHistoryUnconfirmed: true }],
    ["an old window of a chat that was marked unread as a whole", { hasNewerHistory: true, unreadCount: 1 }],
  ])("the way to the end is taken also from %s", async (_, inputs) => {
    const thread = await mountThread({ messages: messages(1, 50), ...inputs });
    await thread.wheel(-500);
    await jumpButton().click();
    expect(thread.actions.onJumpToBottom).toHaveBeenCalledOnce();
  });

  test("waits unseen until its place is known", async () => {
    const thread = await mountThread({
      messages: messages(1, 50),
      presentationReady: false,
      initialScrollTarget: { ...unreadTarget(""), kind: "pending" },
    });
    expect(thread.body().ariaBusy).toBe("true");
    await thread.set({ presentationReady: true, initialScrollTarget: unreadTarget("m10") });
    expect(thread.body().ariaBusy).toBe("false");
  });

  test("a reply leads to its message in the middle of the screen, however late the history comes", async () => {
    const reply = message(1000, { reply_preview: { message_id: "m150", body: "давнее" } });
    const thread = await mountThread({ messages: [...messages(950, 999), reply] });
    await page.getByRole("button", { name: /Ответ на/ }).click();
    expect(thread.actions.onOpenMessageReference).toHaveBeenCalledWith("m150");

    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    await thread.set(focusOn("m150"));
    vi.advanceTimersByTime(10_000);
    vi.useRealTimers();
    expect(thread.actions.onFocusMessageHandled).not.toHaveBeenCalled();

    await thread.set({ messages: uneven(1, 300), hasNewerHistory: true, initialScrollTarget: unreadTarget("m150") });
    const middle = thread.offset("m150") - (thread.row("m150")?.offsetHeight ?? 0) / 2;
    expect(Math.abs(middle - thread.body().clientHeight / 2)).toBeLessThan(2);
    expect(thread.row("m150")).toHaveAttribute("data-highlighted");
    await expect.poll(() => thread.actions.onFocusMessageHandled).toHaveBeenCalledOnce();

    await jumpButton().click();
    expect(thread.actions.onJumpToBottom).toHaveBeenCalledOnce();
    await thread.set({ focusMessageId: "", focusMessageAnchorId: "" });
    await thread.set({ messages: messages(950, 1000), hasNewerHistory: false });
    expect(thread.gap()).toBe(0);
  });

  test.each([
    ["its row", {}, "m150"],
    ["its row, highlighted", focusOn("m150"), "m150"],
    ["the next row when that is gone", { messages: uneven(1, 300).filter(({ id }) => id !== "m150") }, "m151"],
  ])("a way back puts at the old offset %s", async (_, inputs, id) => {
    const restoreViewport = { messageId: "m150", offset: -14, messageTime: message(150).created_at };
    const initialScrollTarget = { ...unreadTarget("m150"), restoreViewport };
    const thread = await mountThread({ messages: uneven(1, 300), initialScrollTarget, ...inputs });
    expect(Math.abs(thread.offset(id) - (thread.row(id)?.offsetHeight ?? 0) + 14)).toBeLessThan(1.5);
    expect(thread.row(id)?.hasAttribute("data-highlighted")).toBe("focusMessageId" in inputs);
  });

  test("a jump takes the keys along, but not out of a field, a menu or the pinned messages", async () => {
    const pinned_messages = [{ message_id: "m20" }, { message_id: "m10" }];
    const thread = await mountThread({ messages: messages(1, 50), activeConversation: chat({ pinned_messages }) });
    const field = thread.frame.appendChild(document.createElement("input"));
    const menu = thread.frame.appendChild(document.createElement("button"));
    menu.popover = "manual";
    menu.showPopover();
    const pinnedBar = page.getByTitle("Перейти к закрепленному сообщению").element() as HTMLElement;
    for (const [index, holder] of [field, menu, pinnedBar].entries()) {
      holder.focus();
      await thread.set({ ...focusOn("m20"), focusMessageRevision: index + 1 });
      expect([document.activeElement, thread.row("m20")?.tabIndex]).toEqual([holder, 0]);
    }
    pinnedBar.blur();
    await thread.set({ ...focusOn("m10"), focusMessageRevision: 4 });
    expect(thread.row("m10")).toHaveFocus();
  });

  test("a message that never comes ends at the bottom and frees later jumps", async () => {
    const thread = await mountThread({ messages: messages(1, 50), ...focusOn("gone") });
    await expect.poll(() => thread.actions.onFocusMessageHandled).toHaveBeenCalledOnce();
    expect([thread.gap(), thread.body().ariaBusy]).toEqual([0, "false"]);
  });
});

test("a reply to me says so when it is a colleague's", async () => {
  const reply_preview = { message_id: "m1", sender_id: "me", body: "вопрос" };
  const replies = [message(2, { reply_preview }), message(3, { reply_preview, sender_id: "me" })];
  const thread = await mountThread({ messages: replies });
  const headings = replies.map(({ id }) => thread.row(id)?.querySelector(".quote strong")?.textContent);
  expect(headings).toEqual(["Ответ вам", "Ответ на себя"]);
});

describe("read reports", () => {
  const unread = { unreadCount: 40, oldestUnreadMessageId: "m21", initialScrollTarget: unreadTarget("m21") };

  test("name only the newest message of which half is seen, and count down the badge", async () => {
    const thread = await mountThread({ messages: messages(1, 60), ...unread });
    const showOf = (id: string, part: number) =>
      thread.wheel(thread.offset(id) - (thread.row(id)?.offsetHeight ?? 0) * (1 - part) - thread.body().clientHeight);
    await showOf("m40", 0.25);
    expect(thread.actions.onMarkReadUpTo).toHaveBeenLastCalledWith("m39");
    await showOf("m40", 0.6);
    expect(thread.actions.onMarkReadUpTo).toHaveBeenLastCalledWith("m40");
    await expect.element(jumpButton()).toHaveTextContent("20");

    const reports = thread.actions.onMarkReadUpTo.mock.calls.length;
    await thread.wheel(-200);
    expect(thread.actions.onMarkReadUpTo).toHaveBeenCalledTimes(reports);
  });

  test.each([
    ["the first unread message", 120],
    ["a way back that shows only what was read", 0],
  ])("go on from %s, however fast one scrolls", async (_, shown) => {
    const thread = await mountThread({ messages: messages(1, 300), ...unread, initialScrollTarget: undefined });
    const restoreViewport = { messageId: "m20", offset: thread.body().clientHeight - 20 - shown, messageTime: "" };
    await thread.set({ initialScrollTarget: { ...unreadTarget("m20"), restoreViewport } });
    await thread.wheel(3000);
    const [newestId] = thread.actions.onMarkReadUpTo.mock.lastCall ?? [];
    expect(Number(newestId?.slice(1))).toBeGreaterThan(70);
  });

  test("leave out what a jump has led past, also at the end, until one scrolls there", async () => {
    const { initialScrollTarget: _landing, ...counted } = unread;
    const thread = await mountThread({ messages: messages(1, 90), ...counted, ...focusOn("m60") });
    await thread.wheel(200);
    await thread.set({ ...focusOn("m90"), focusMessageRevision: 2 });
    // One answers, and the others go on.
    thread.frame.style.height = "500px";
    await thread.set({ messages: messages(1, 91) });
    expect(thread.gap()).toBeLessThan(5);
    expect(thread.actions.onMarkReadUpTo).not.toHaveBeenCalled();
    await jumpButton().click();
    expect(thread.actions.onOpenMessageReference).toHaveBeenLastCalledWith("m21");

    // Nothing lies below, and the wheel is felt all the same.
    await thread.wheel(100);
    expect(thread.actions.onMarkReadUpTo).toHaveBeenLastCalledWith("m91");
  });

  test("leave out what is passed on the way to an end that has to be loaded, also a mention", async () => {
    const mentions = [{ user_id: "me", start: 0, end: 2, label: "Я" }];
    const loaded = [...messages(1, 48), message(49, { body: "@Я", mentions }), message(50)];
    const thread = await mountThread({ messages: loaded, ...unread, hasNewerHistory: true, unreadMentionsCount: 1 });
    const reports = thread.actions.onMarkReadUpTo.mock.calls.length;
    await jumpButton().click();
    await frames();
    expect(thread.gap()).toBe(0);
    expect(thread.actions.onMarkMentionsRead).not.toHaveBeenCalled();
    expect(thread.actions.onMarkReadUpTo).toHaveBeenCalledTimes(reports);
  });

  test("wait while the history is unconfirmed, and while nobody sees the thread", async () => {
    const waiting = { cachedHistoryUnconfirmed: true, foregroundActive: false };
    const thread = await mountThread({ messages: messages(1, 22), ...unread, ...waiting });
    await thread.set({ cachedHistoryUnconfirmed: false });
    await thread.set({ cachedHistoryUnconfirmed: true, foregroundActive: true });
    expect(thread.actions.onMarkReadUpTo).not.toHaveBeenCalled();
    await thread.set({ cachedHistoryUnconfirmed: false });
    await expect.poll(() => thread.actions.onMarkReadUpTo.mock.calls).toEqual([["m22"]]);
  });

  test("keep their divider while it is in sight, also at the end, so that nothing moves under the pointer", async () => {
    const loaded = messages(1, 22);
    const thread = await mountThread({ messages: loaded, ...unread, unreadCount: 2, cachedHistoryUnconfirmed: true });
    const divider = () => thread.frame.querySelector(".unreadDivider");
    const before = thread.offset("m20");
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
    onTestFinished(() => void vi.useRealTimers());
    await thread.set({ cachedHistoryUnconfirmed: false, unreadCount: 0 });
    const wait = () => (vi.advanceTimersByTime(2000), frames());
    await wait().then(wait);
    expect(divider()).toBeVisible();
    expect(Math.abs(thread.offset("m20") - before)).toBeLessThan(1.5);

    await thread.set({ messages: messages(1, 60) });
    await wait().then(wait);
    expect(divider()).toBeNull();
  });

  test("lose the divider at once when the user writes", async () => {
    const loaded = messages(1, 22);
    const thread = await mountThread({ messages: loaded, ...unread, unreadCount: 2 });
    await thread.set({ unreadCount: 0, messages: [...loaded, unsent(23)] });
    expect(thread.frame.querySelector(".unreadDivider")).toBeNull();
  });

  test("pause after the user has marked the chat unread", async () => {
    const thread = await mountThread({ messages: messages(1, 22) });
    const clock = vi.spyOn(performance, "now").mockReturnValue(0);
    onTestFinished(() => clock.mockRestore());
    await thread.set({ unreadCount: 2, oldestUnreadMessageId: "m21", manualUnreadVersion: 1 });
    await thread.wheel(-5);
    expect(thread.actions.onMarkReadUpTo).not.toHaveBeenCalled();

    clock.mockReturnValue(1600);
    await thread.wheel(5);
    expect(thread.actions.onMarkReadUpTo.mock.calls).toEqual([["m22"]]);
  });

  test("cover mentions and reactions once their rows are on screen", async () => {
    const mentioning = message(2, {
      body: "@Я",
      mentions: [{ user_id: "me", start: 0, end: 2, label: "Я" }],
      reactions: [{ emoji: "🔥", count: 3 }],
    });
    const notice = { id: "n1", message_id: "m2", emoji: "🔥" };
    const thread = await mountThread({
      messages: [message(1), mentioning, ...messages(3, 20)],
      unreadMentionsCount: 1,
      unseenReactionNotifications: [notice],
      reactionAnimationNotifications: [notice, { ...notice, id: "n2" }],
    });
    expect(thread.actions.onMarkMentionsRead).not.toHaveBeenCalled();
    expect(thread.actions.onReactionNotificationsVisible).not.toHaveBeenCalled();
    const jump = () => userEvent.click(page.getByRole("button", { name: /К упоминанию/ }));
    await jump();
    await expect.poll(() => thread.actions.onMarkMentionsRead).toHaveBeenCalledWith(["m2"]);
    // The server did not hear of it. The message is on screen already, and the next press reports it again.
    await expect.poll(() => jump().then(() => thread.actions.onMarkMentionsRead.mock.calls.length)).toBe(2);
    expect(thread.actions.onReactionNotificationsVisible).toHaveBeenCalledWith(["n1"]);
    await expect.poll(() => thread.actions.onReactionAnimationsPlayed).toHaveBeenCalledWith(["n1", "n2"]);
  });
});
