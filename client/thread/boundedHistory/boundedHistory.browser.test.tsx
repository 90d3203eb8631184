import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { withStoredHistory } from "../../conversations/storedHistory/storedHistory.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { message, messages } from "../../conversations/testing/sampleRecords.ts";
import { mountThread } from "../testing/mountThread.tsx";

const LANDING = { conversationId: "chat", revision: 1, kind: "unread", messageId: "m1" } as const;

test("rows far from the screen go and come back, and what is on screen never moves", async () => {
  const words = (count: number) => "слово ".repeat(1 + count).trim();
  const loaded = messages(1, 400).map((each, index) => ({ ...each, body: words((index * 37) % 90) }));
  const thread = await mountThread({ messages: loaded, initialScrollTarget: LANDING });
  await thread.find("m300");
  await expect.poll(thread.rowCount).toBeLessThan(150);

  for (let turn = 0; turn < 25; turn++) {
    const rows = [...thread.body().querySelectorAll<HTMLElement>("[data-message-id]")];
    const id = rows.find((row) => thread.offset(row.dataset.messageId ?? "") > 150)?.dataset.messageId ?? "";
    const place = thread.offset(id);
    await thread.wheel(-350);
    // A long text above may just have been drawn, which is offset before it is painted.
    await expect.poll(() => Math.abs(thread.offset(id) - place - 350)).toBeLessThan(1.5);
  }
  expect(thread.row("m390")).toBeNull();

  await thread.set({ focusMessageId: "m390", focusMessageAnchorId: "m390", focusMessageRevision: 1 });
  expect(thread.row("m390")?.hasAttribute("data-highlighted")).toBe(true);
  expect(thread.offset("m390")).toBeGreaterThan(0);
  expect(thread.offset("m390")).toBeLessThan(600);
});

test("a selection outlives its first row, and its copy has the text of all of them", async () => {
  const write = vi.spyOn(navigator.clipboard, "write").mockResolvedValue();
  const loaded = messages(1, 300);
  const thread = await mountThread({ messages: loaded, initialScrollTarget: LANDING });
  thread.app.slice(openConversation).set(({ openWindow }) => ({ openWindow: { ...openWindow, messages: loaded } }));
  const textOf = (id: string) => thread.row(id)?.querySelector("[data-selection-text]")?.firstChild ?? document.body;
  const deepText = (id: string) => document.createTreeWalker(textOf(id), NodeFilter.SHOW_TEXT).nextNode() ?? textOf(id);
  await expect.poll(() => thread.row("m3")).not.toBeNull();
  // On a slow machine its row is gone by now.
  await thread.set({ focusMessageAnchorId: "m200" });
  getSelection()?.setBaseAndExtent(deepText("m3"), 4, deepText("m200"), 4);
  await thread.wheel(10_000);
  await expect.poll(() => thread.row("m60")).toBeNull();
  document.dispatchEvent(new ClipboardEvent("copy", { cancelable: true }));
  const copied = await (await write.mock.calls[0]?.[0][0]?.getType("text/plain"))?.text();
  const lines = copied?.split("\n") ?? [];
  expect([lines.length, lines[0], lines[57], lines.at(-1)]).toEqual([198, "щение 3", "Сообщение 60", "Сооб"]);
});

test("a voice note plays above the thread, whatever becomes of its row, until it is stopped", async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, "play").mockResolvedValue();
  const note = message(1, {
    content_kind: "voice",
    voice: { attachment_id: "note", url: "/note.ogg", duration_ms: 5000 },
    body: "",
  });
  const thread = await mountThread({ messages: [note, message(2)] });
  const dock = page.getByRole("group", { name: "Воспроизведение голосового сообщения" });
  await page.getByRole("button", { name: /Слушать голосовое сообщение/ }).click();
  await expect.element(dock.getByRole("button", { name: "Пауза" })).toBeVisible();
  const audio = document.querySelector("audio");
  await thread.set({ messages: messages(2, 90) });
  expect([document.querySelector("audio"), play.mock.contexts.length]).toEqual([audio, 1]);
  await dock.getByRole("button", { name: "Остановить воспроизведение" }).click();
  await expect.element(dock).not.toBeInTheDocument();
});

test("a paused database says so, and asks before it makes room", async () => {
  using _log = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { app } = await mountThread({ messages: messages(1, 3) });
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  await withStoredHistory(app, (history) => history.retry());
  const notice = page.getByText(/Новая история не сохраняется/);
  await expect.element(notice).toBeVisible();
  await page.getByRole("button", { name: "Освободить место этого чата" }).click();
  await page.getByRole("button", { name: "Отмена" }).click();
  put.mockRestore();
  await expect.element(notice).toBeVisible();
  await page.getByRole("button", { name: "Повторить сохранение" }).click();
  await expect.element(notice).not.toBeInTheDocument();
});
