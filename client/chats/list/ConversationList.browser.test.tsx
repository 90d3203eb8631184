import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import "../../look/base.css";
import { typing } from "../../conversations/events/conversationActivity.ts";
import type { ConversationSummary, ServiceState } from "../../records/conversation.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Popover } from "../../look/overlays/Popover.tsx";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { defaultPinScope } from "../marks/pins.ts";
import { ConversationList, type ConversationListProps } from "./ConversationList.tsx";
import { ROW_PITCH } from "./listLayoutRules.ts";

const me = {
  userId: "me",
  accessToken: "",
  contacts: {},
  spaces: [{ id: "north", title: "Север" }],
  folderIdsByChat: new Map(),
  spaceFoldersByChat: new Map(),
  queueArchives: new Map(),
  hideThreadsFromChatLists: false,
};

const chat = (id: string, fields: Partial<ConversationSummary> = {}): ConversationSummary => ({
  id,
  type: "group",
  title: id,
  last_message_preview: "текст",
  ...fields,
});
const manyChats = (count: number) => Array.from({ length: count }, (_, index) => chat(`Чат ${index}`));
const toTop = (chats: ConversationSummary[], index: number) => [
  chat(`Чат ${index}`),
  ...chats.filter(({ id }) => id !== `Чат ${index}`),
];

const rows = () => [...document.querySelectorAll<HTMLElement>(".chatRow")];
const textsOf = (selector: string) => [...document.querySelectorAll(selector)].map((element) => element.textContent);
const row = (title: string) => page.getByRole("button").filter({ has: page.getByText(title, { exact: true }) });
const scroller = () => document.querySelector(".chatList") as HTMLElement;

async function show(conversations: ConversationSummary[], props: Partial<ConversationListProps> = {}) {
  const app = createAppRuntime([]);
  const actions = {
    onSelectConversation: vi.fn(),
    onOpenMenu: vi.fn(),
    onPrefetchConversation: vi.fn(),
    onCancelPrefetchConversation: vi.fn(),
  };
  const list = (chats: ConversationSummary[]) => (
    <AppContext value={app}>
      <div style={{ display: "flex", flexDirection: "column", width: 340, height: 400 }}>
        <ConversationList
          conversations={chats}
          activeConversationId=""
          me={me}
          pinScope={defaultPinScope}
          actions={actions}
          {...props}
        />
      </div>
    </AppContext>
  );
  const { rerender } = await render(list(conversations));
  return { app, actions, update: (chats: ConversationSummary[]) => rerender(list(chats)) };
}

const request = (id: string, state: ServiceState) =>
  chat(id, { service_state: { status: "open", space_id: "north", ...state } });

test.each<[string, ConversationSummary, string[]]>([
  [
    "author and plain text",
    chat("a", { last_message_sender_label: " Анна\n Гусева", last_message_preview: "**Да**" }),
    ["Анна Гусева", "Да"],
  ],
  [
    "a description in place of a message",
    chat("a", { type: "saved", last_message_preview: "" }),
    ["Сообщения и файлы для себя"],
  ],
  [
    "counters without a cap",
    chat("a", { unread_count: 150, has_unread_mentions: true, unread_mentions_count: 3 }),
    ["текст", "@3", "150"],
  ],
  ["one mention", chat("a", { has_unread_mentions: true, unread_mentions_count: 1 }), ["текст", "@"]],
  [
    "an open request",
    request("a", { queue_title: "Эквайринг", active_request_count: 2, responsible_user_id: "me" }),
    ["Эквайринг · 2", "Вы", "текст"],
  ],
  [
    "a resolved request",
    request("a", { status: "resolved", active_request_count: 2 }),
    ["Обработано", "Без ответственного", "текст"],
  ],
  ["nothing of the service to its customer", request("a", { space_id: "foreign" }), ["текст"]],
])("a row shows %s", async (_, conversation, texts) => {
  await show([conversation]);
  expect(textsOf(".chatRowAuthor > :last-child, .chip, .chatRowPreview, .badge")).toEqual(texts);
});

test("typing takes the place of the last message and of its author", async () => {
  const { app } = await show([chat("a", { last_message_sender_label: "Анна" })]);
  app.slice(typing).set({ typingByConversation: { a: { userId: "denis", expiresAt: "" } } });
  await expect.poll(() => textsOf(".chatRowAuthor, .chatRowPreview")).toEqual(["Кто-то печатает…"]);
});

test("a queue is split by who answers, and nothing overlaps", async () => {
  const chats = [
    request("чужой", { responsible_user_id: "anna", responsible_name: "Анна" }),
    request("ничей", { responsible_user_id: " " }),
    request("мой", { responsible_user_id: "me" }),
    chat("обычный"),
  ];
  await show(chats, { groupServiceResponsibility: true });
  expect(textsOf("h2, strong, .chip + .chip")).toEqual([
    "Мои · 1",
    "мой",
    "Без ответственного · 2",
    "ничей",
    "обычный",
    "У других · 1",
    "чужой",
    "Анна",
  ]);
  const edges = [...document.querySelectorAll("h2, .chatRow")]
    .map((element) => element.getBoundingClientRect())
    .flatMap(({ top, bottom }) => [top, bottom]);
  expect(edges).toEqual(edges.toSorted((a, b) => a - b));
});

test("fifty chats are all drawn; of five thousand, an event reads no more than a screenful and redraws one row", async () => {
  const { update } = await show(manyChats(50));
  expect(rows()).toHaveLength(50);

  const read = { id: new Set<string>(), title: new Set<string>() };
  // Not enumerable, or React's development build would read them for its own log.
  const watch = (reads: Set<string>, value: string) => ({ enumerable: false, get: () => reads.add(value) && value });
  const watched = manyChats(5000).map((entry) =>
    Object.defineProperties(entry, { id: watch(read.id, entry.id), title: watch(read.title, entry.id) }),
  );
  await update(watched);
  const next = [...watched.slice(4000, 4001), ...watched.toSpliced(4000, 1)];
  read.id.clear();
  read.title.clear();
  await update(next);
  expect(textsOf("strong").slice(0, 2)).toEqual(["Чат 4000", "Чат 0"]);
  expect(read.id.size).toBeLessThan(30);
  expect([...read.title]).toEqual(["Чат 4000"]);
});

test("a chat that goes to the top leaves the elements of the rows it passes alone", async () => {
  const chats = manyChats(20);
  const { update } = await show(chats);
  const inserted: Node[] = [];
  const observer = new MutationObserver((changes) =>
    inserted.push(...changes.flatMap((change) => [...change.addedNodes])),
  );
  observer.observe(scroller(), { childList: true, subtree: true });
  await update(toTop(chats, 15));
  await expect.poll(() => inserted).toEqual([row("Чат 15").element().parentElement]);
});

test("a scrolled list holds still while chats move to the top", async () => {
  let chats = manyChats(500);
  const { update } = await show(chats);
  scroller().scrollTop = 200 * ROW_PITCH + 10;
  await expect.element(row("Чат 203")).toBeInViewport();
  const place = () => row("Чат 203").element().getBoundingClientRect().top;
  const before = place();
  // From below the view, from above it, and its first row.
  for (const index of [400, 50, 200]) {
    await update((chats = toTop(chats, index)));
    expect(place()).toBe(before);
  }
});

test("a list that was moved by a few pixels shows the chat that goes to the top", async () => {
  const chats = manyChats(60);
  const { update } = await show(chats);
  scroller().scrollTop = 6;
  scroller().dispatchEvent(new Event("scroll"));
  await update(toTop(chats, 40));
  expect(scroller().scrollTop).toBe(6);
});

test("keys reach every row, and the focus survives scrolling and reordering", async () => {
  const chats = manyChats(500);
  const { actions, update } = await show(chats);
  rows()[0]?.focus();
  await userEvent.keyboard("{End}{ArrowUp}");
  await expect.element(row("Чат 498")).toHaveFocus();
  await expect.element(row("Чат 498")).toBeInViewport();
  expect(actions.onPrefetchConversation).toHaveBeenCalledWith("Чат 498");
  expect(actions.onCancelPrefetchConversation).toHaveBeenCalledWith("Чат 499");

  await update(toTop(chats, 498));
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  await expect.element(row("Чат 1")).toHaveFocus();
  await update(toTop(toTop(chats, 498), 2));
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect(actions.onSelectConversation).toHaveBeenCalledExactlyOnceWith(chat("Чат 3"));
});

test.each([
  ["a menu", <Popover key="" anchor={{ x: 0, y: 0 }} label="Действия" onClose={() => {}} />],
  ["a dialog", <Dialog key="" title="Удалить чат?" onClose={() => {}} />],
])("arrows go on from the row to which %s has given the focus back", async (_, overlay) => {
  await show(manyChats(60));
  rows()[5]?.focus();
  const { unmount } = await render(overlay);
  expect(rows()[5]).not.toBe(document.activeElement);
  await unmount();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(row("Чат 6")).toHaveFocus();
});

test("Tab stops at one chat: the one with the focus, else the open one", async () => {
  await show(manyChats(60), { activeConversationId: "Чат 3" });
  expect(textsOf('.chatRow[tabindex="0"] strong')).toEqual(["Чат 3"]);
  rows()[5]?.focus();
  await expect.poll(() => textsOf('.chatRow[tabindex="0"] strong')).toEqual(["Чат 5"]);
});

test("a list that comes back after a chat goes on at that chat", async () => {
  await show(manyChats(200), { activeConversationId: "Чат 150", resumesAtOpenChat: true });
  await expect.element(row("Чат 150")).toHaveFocus();
  await expect.element(row("Чат 150")).toBeInViewport();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(row("Чат 151")).toHaveFocus();
});
