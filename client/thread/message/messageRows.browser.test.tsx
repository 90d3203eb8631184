import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { openDiscussionState } from "../../conversations/discussions/openDiscussionState.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { chat, message, messages, unsent } from "../../conversations/testing/sampleRecords.ts";
import { copyWithoutLook } from "../../core/messageSelection/documentHtml.ts";
import type { Message } from "../../records/message.ts";
import { mountThread } from "../testing/mountThread.tsx";

const file = {
  id: "f",
  kind: "file",
  filename: "%D0%B0%D0%BA%D1%82.pdf",
  mime_type: "",
  size_bytes: 1536,
  url: "",
} as const;

test("every kind of message says what it is, with its time exactly once", async () => {
  const cases: [Partial<Message>, string][] = [
    [{ body: "", attachments: [file] }, "акт.pdfPDF · 1.5 КБ"],
    [
      { attachments: [{ ...file, filename: "a.docx", preview: { security_mode: "server_cdr", kind: "docx" } }] },
      "Проверяем файл…",
    ],
    [
      { delivery_status: "pending", attachments: [file], upload_progress: { loaded: 1536, total: 0 } },
      "Загрузка файла1.5 КБ",
    ],
    [{ transcript_status: "skipped", transcript_reason_code: "no_speech" }, "В записи не обнаружена речь."],
    [{ body: "", content_kind: "voice", voice: { attachment_id: "f", url: "", duration_ms: 61_499 } }, "1:01"],
    [{ body: "", content_kind: "sticker" }, "Стикер"],
    [{ body: "", parts: [{ type: "research_progress", data: { run_id: "r1" } }] }, "Пустое сообщение"],
    [{ body: "", content_kind: "hologram" as "message" }, "нельзя показать"],
    [
      {
        parts: [
          { type: "research_progress", text: "Ищу", data: { source_count: 3 } },
          { type: "text", text: "Нашла" },
        ],
      },
      "Ход работыНашла",
    ],
    [{ forward_preview: { message_id: "x", sender_id: "me" }, edited_at: "1" }, "Переслано от себя"],
    [{ reply_to_message_id: "m1", reactions: [{ emoji: "👍", count: 5 }] }, "Ответ на сообщениеФайл · акт.pdf"],
    [{ reply_preview: { message_id: "x", unavailable: true } }, "Сообщение недоступно"],
    [{ sender_id: "me", delivery_status: "read", read_by_count: 2, read_recipient_count: 5 }, "Прочитано 2 из 5"],
    [{ sender_is_virtual: true, delivery_status: "failed" }, "Поток ответа прерван"],
  ];
  const thread = await mountThread({ messages: cases.map(([fields], index) => message(index + 1, fields)) });
  for (const [index, [, text]] of cases.entries()) {
    const row = thread.row(`m${index + 1}`);
    await expect.poll(() => row?.textContent).toContain(text);
    expect(row?.querySelectorAll("time")).toHaveLength(1);
  }
  await expect.element(page.getByRole("button", { name: "Повторить" })).not.toBeInTheDocument();
});

test("the controls of a row reach their actions, and a sent message keeps its element", async () => {
  const mentions = [{ user_id: "oleg", start: 0, end: 5, label: "Олег" }];
  const first = message(1, {
    body: "@Олег см. https://example.org/a",
    mentions,
    reactions: [{ emoji: "🔥", count: 4 }],
  });
  const thread = await mountThread({ messages: [first, unsent(2, "failed")] });
  thread.actions.onOpenMessageLink.mockReturnValue(true);
  for (const name of ["@Олег", "🔥 4", "Повторить"]) await page.getByRole("button", { name }).click();
  await page.getByRole("link").click();
  expect(thread.actions.onOpenMentionUser).toHaveBeenCalledWith("oleg", "m1");
  expect(thread.actions.onToggleReaction).toHaveBeenCalledWith("m1", "🔥");
  expect(thread.actions.onResendFailedMessage).toHaveBeenCalledWith("local-r2");
  expect(thread.actions.onOpenMessageLink).toHaveBeenCalledWith("https://example.org/a");

  const element = thread.row("local-r2");
  await thread.set({ messages: [first, { ...unsent(2), id: "m2", delivery_status: "sent" }] });
  expect(thread.row("m2")).toBe(element);
});

test("the menu opens by pointer and by keyboard", async () => {
  const thread = await mountThread({ messages: [...messages(1, 2), message(3, { sender_id: "me" })] });
  await page.getByText("Сообщение 3").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Удалить у всех" }).click();
  expect(thread.app.do.messageActions.deleteOpenChatMessageForAll).toHaveBeenCalledWith("chat", "m3");

  thread.body().focus();
  await userEvent.keyboard("{Enter}{ArrowUp}{Enter}{Enter}");
  expect(thread.app.do.drafts.selectReplyTarget).toHaveBeenCalledWith("m2");
});

test.each<[string, Message, Message]>([
  ["message once that has arrived", unsent(2), { ...unsent(2), id: "m2", delivery_status: "sent" }],
  ["answer once that is finished", { ...unsent(2), id: "stream:2", client_request_id: "m2" }, message(2)],
])("an open menu goes on serving its %s, and offers what is possible then", async (_, before, after) => {
  const item = (name: string) => page.getByRole("menuitem", { name });
  const thread = await mountThread({ messages: [message(1), before], activeConversation: chat() });
  await page.getByText("Сообщение 2").click({ button: "right" });
  await expect.element(item("Удалить у меня")).toBeVisible();
  await thread.set({ messages: [message(1), after] });
  await expect.element(item("Ответить")).toBeVisible();
  await item("Удалить у меня").click();
  expect(thread.app.do.messageActions.deleteMessageForMe).toHaveBeenCalledWith("chat", ["m2"]);
});

test("one press of Tab passes all messages but one, and Escape and Shift+Tab lead back out", async () => {
  const reactions = [{ emoji: "🔥", count: 4 }];
  const thread = await mountThread({ messages: [1, 2, 3].map((number) => message(number, { reactions })) });
  const button = page.getByRole("button", { name: "🔥 4" }).last();
  thread.body().focus();
  await userEvent.keyboard("{Tab}");
  expect(thread.row("m3")).toHaveFocus();
  await userEvent.keyboard("{ArrowUp}{Escape}{Tab}");
  expect(thread.row("m2")).toHaveFocus();
  const spoken = thread.row("m2")?.ariaLabelledByElements?.map((part) => part.ariaLabel ?? part.textContent);
  expect(spoken?.join(" ")).toContain("anna Сообщение 2");
  await userEvent.keyboard("{ArrowDown}{Tab}{Tab}");
  await expect.element(button).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  expect(thread.body()).toHaveFocus();
  await userEvent.keyboard("{Tab}{Shift>}{Tab}{/Shift}");
  expect(thread.body()).toHaveFocus();
});

test("from the field the keys lead to the first unread message, which says its day; Home and End lead further", async () => {
  const unread = { unreadCount: 2, oldestUnreadMessageId: "m2", cachedHistoryUnconfirmed: true };
  const later = [2, 3].map((number) => message(number, { created_at: `2026-03-0${number}T10:00:00.000Z` }));
  const thread = await mountThread({ messages: [message(1), ...later], ...unread });
  (page.getByRole("button", { name: "К последним сообщениям" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  expect(thread.row("m2")).toHaveFocus();
  const spoken = thread.row("m2")?.ariaLabelledByElements?.map((part) => part.textContent);
  expect(spoken?.join(" ")).toMatch(/^2 марта.* Непрочитанные сообщения .*Сообщение 2/);
  await userEvent.keyboard("{End}");
  expect(thread.row("m3")).toHaveFocus();
  await userEvent.keyboard("{Home}");
  expect(thread.row("m1")).toHaveFocus();
});

test("the focus is seen inside an own message in every theme", async () => {
  const thread = await mountThread({ messages: [message(1, { sender_id: "me", body: "https://example.org/a" })] });
  thread.body().focus();
  await userEvent.keyboard("{Tab}{Tab}");
  const link = page.getByRole("link").element();
  expect(link).toHaveFocus();
  const bubble = link.closest(".bubble") ?? link;
  for (const theme of ["light", "telegram", "dark"]) {
    document.documentElement.dataset.theme = theme;
    const [ring = 0] = luminances(getComputedStyle(link).outlineColor);
    const grounds = luminances(getComputedStyle(bubble).backgroundImage);
    expect(grounds, theme).toHaveLength(2);
    const contrasts = grounds.map((ground) => (Math.max(ring, ground) + 0.05) / (Math.min(ring, ground) + 0.05));
    expect(Math.min(...contrasts), theme).toBeGreaterThan(3);
  }
  delete document.documentElement.dataset.theme;
});

test("Shift+Tab leads from the comments to their post while it shows, and Tab back", async () => {
  const thread = await mountThread({ messages: messages(1, 2), activeConversation: chat({ discussion: {} }) });
  const parentSidebar = { sidebarFilter: "all", sidebarScope: null } as const;
  const entry = { discussionId: "chat", parentChannelId: "c", sourcePostId: "p", parentViewport: null, parentSidebar };
  thread.app.slice(openDiscussionState).set({ shownDiscussion: { entry, post: message(0) } });
  const toPost = page.getByRole("button", { name: "Посмотреть сообщение в группе" });
  await expect.element(toPost).toBeVisible();
  thread.body().focus();
  await userEvent.keyboard("{Tab}{Shift>}{Tab}{/Shift}");
  await expect.element(toPost).toHaveFocus();
  await userEvent.keyboard("{Tab}");
  expect(thread.row("m2")).toHaveFocus();
});

test("Escape on the mark of a selected message ends the selection", async () => {
  const thread = await mountThread({ messages: messages(1, 2) });
  thread.app.slice(threadModes).set({ selectedMessages: [message(1)] });
  await expect.element(page.getByRole("group", { name: "Выбранные сообщения" })).toBeVisible();
  (page.getByRole("checkbox").first().element() as HTMLElement).focus();
  await userEvent.keyboard("{Escape}");
  expect(thread.app.do.threadModes.clearMessageSelection).toHaveBeenCalledOnce();
});

test("every message names its author to those who don't see on which side it stands", async () => {
  const senders = ["anna", "anna", "me"];
  const thread = await mountThread({ messages: senders.map((sender_id, index) => message(index + 1, { sender_id })) });
  const named = senders.map((_, index) => {
    const bubble = thread.row(`m${index + 1}`)?.querySelector(".bubble");
    return bubble?.ariaLabel ?? bubble?.querySelector(".bubbleSender")?.textContent;
  });
  expect(named).toEqual(senders);
});

test("an empty history says why it is empty", async () => {
  const thread = await mountThread({ initialHistoryState: "error", refreshError: "Не удалось загрузить сообщения" });
  await page.getByRole("button", { name: "Повторить" }).click();
  expect(thread.actions.onRetryRefresh).toHaveBeenCalledOnce();
  await thread.set({ initialHistoryState: "ready", refreshError: "" });
  await expect.element(page.getByText("Переписка началась")).toBeVisible();
});

/** Of every colour in a computed style. */
function luminances(style: string): number[] {
  return [...style.matchAll(/rgb\((\d+), (\d+), (\d+)\)/g)].map(([, ...channels]) => {
    const [red = 0, green = 0, blue = 0] = channels.map((channel) => (Number(channel) / 255) ** 2.2);
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  });
}

test("what is copied keeps its structure, without our colours and the session's token", async () => {
  const photo = { ...file, kind: "image" as const, url: `${location.origin}/velmo-favicon.png` };
  const body = "## Отчёт\n\n| Город | Карт |\n|---|---|\n| Казань | 360 |\n\n1. Да\n2. Нет\n3. -5°\n\nГотово";
  const thread = await mountThread({
    assetToken: "secret",
    messages: [
      message(1, { attachments: [photo] }),
      message(2, { reply_to_message_id: "m1", body }),
      message(3, { sender_id: "me", sender_label: "Павел Орлов", body: "Принял\t5" }),
      message(4, { body: "- Раз\n- Два" }),
      message(5, { body: "> [↩](velmo-message:m4) Два\n\nТри" }),
      message(6, { body: "Анна\tanna@bank.ru" }),
      message(7, { body: "- [x] Макет\n- [ ] Тираж" }),
      message(8, { body: "- 5 градусов" }),
      message(9, { body: "1. Раз\n   - а\n   - б\n2. Три" }),
    ],
  });
  addEventListener("copy", copyWithoutLook);
  await vi.waitUntil(() => thread.row("m2")?.querySelector<HTMLImageElement>(".quote img")?.naturalWidth, 10_000);
  const answer = thread.row("m2")?.querySelector("[data-selection-text]") ?? expect.fail();
  const pasted = { "text/plain": "", "text/html": "", "text/markdown": "" };
  const letter = document.body.appendChild(document.createElement("textarea"));
  letter.addEventListener("paste", ({ clipboardData }) => {
    for (const type of Object.keys(pasted)) pasted[type as keyof typeof pasted] = clipboardData?.getData(type) ?? "";
  });
  async function paste() {
    letter.focus();
    await userEvent.keyboard("{Control>}v{/Control}");
    letter.blur();
    return pasted;
  }

  for (const start of [thread.frame, thread.body()]) {
    getSelection()?.setBaseAndExtent(start, 0, answer, answer.childNodes.length);
    await userEvent.keyboard("{Control>}c{/Control}");
    expect((await paste())["text/html"]).toContain("Казань");
    expect(pasted["text/html"]).not.toContain("secret");
  }
  expect(pasted["text/html"]).toMatch(/<h2>Отчёт<\/h2>.*<td>360<\/td>/);
  expect(pasted["text/html"]).not.toContain("color");

  // From behind the point before.
  const before = page.getByText("Да", { exact: true }).element();
  getSelection()?.setBaseAndExtent(before, 1, page.getByText("-5°").element(), 1);
  await userEvent.keyboard("{Control>}c{/Control}");
  expect(await paste()).toMatchObject({ "text/plain": "2. Нет\n3. -5°" });
  expect(pasted["text/html"]).toContain('<ol start="2">');
  // The next line is another point, or the quotation with which an answer begins.
  for (const [point, text, html] of [
    ["Нет", "Нет", ""],
    ["Два", "Два", ""],
    ["5 градусов", "- 5 градусов", expect.stringContaining("<li>")],
  ]) {
    await page.getByText(point).first().tripleClick();
    await page.getByText(point).first().click({ button: "right" });
    await page.getByRole("menuitem", { name: "Копировать выделенный текст" }).click();
    expect(await paste()).toMatchObject({ "text/plain": text, "text/html": html });
  }
  getSelection()?.setBaseAndExtent(page.getByText("Готово").element(), 0, page.getByText(/^Принял/).element(), 1);
  await userEvent.keyboard("{Control>}c{/Control}");
  expect(await paste()).toMatchObject({ "text/plain": "anna\nГотово\nПавел Орлов\nПринял\t5" });
  const cells = page.getByText(/^Принял/).element().firstChild ?? expect.fail();
  getSelection()?.setBaseAndExtent(cells, 1, cells, 8);
  await userEvent.keyboard("{Control>}c{/Control}");
  expect(await paste()).toMatchObject({ "text/plain": "ринял\t5", "text/html": "" });
  // With the link as HTML, a spreadsheet would find no columns.
  for (const [id, copied] of [
    ["m5", { "text/plain": "Два\n\nТри" }],
    ["m6", { "text/plain": "Анна\tanna@bank.ru", "text/html": "" }],
    ["m7", { "text/plain": "☑ Макет\n☐ Тираж" }],
    ["m9", { "text/plain": "1. Раз\n    - а\n    - б\n2. Три" }],
  ] as const) {
    getSelection()?.selectAllChildren(thread.row(id)?.querySelector("[data-selection-text]") ?? expect.fail());
    await userEvent.keyboard("{Control>}c{/Control}");
    expect(await paste()).toMatchObject(copied);
  }

  await page.getByText("Готово").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Копировать", exact: true }).click();
  expect(await paste()).toMatchObject({ "text/plain": body, "text/markdown": body });

  getSelection()?.selectAllChildren(answer.querySelector("tbody") ?? expect.fail());
  await page.getByText("360").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Копировать выделенный текст" }).click();
  expect((await paste())["text/html"]).toBe("<table><tbody><tr><td>Казань</td><td>360</td></tr></tbody></table>");
  letter.remove();
});
