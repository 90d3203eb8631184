import { expect, test } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { hasServiceState } from "../../conversations/display/serviceChats.ts";
import { foldersFeature } from "../../conversations/folders/feature.ts";
import { refreshFoldersAndChannels } from "../../conversations/folders/folderLoading.ts";
import { personalFolders } from "../../conversations/folders/personalFolders.ts";
import { listLoads } from "../../conversations/list/listLoading.ts";
import { totalUnread } from "../../conversations/list/listViews.ts";
import { LIST, until, withGroup } from "../../conversations/testing/runningClient.ts";
import { chat } from "../../conversations/testing/sampleRecords.ts";
import { setInBackground } from "../../frame/layout/layoutState.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { safetyFeature } from "../../session/safety/feature.ts";
import { safetyState } from "../../session/safety/safetyState.ts";
import { contactPageFeature } from "../contact/feature.ts";
import { loadSharedGroups } from "../contact/loadSharedGroups.ts";
import { sharedGroups } from "../contact/sharedGroups.ts";
import { defaultPinScope } from "../marks/pins.ts";
import { CHAT_COMMANDS } from "./chatCommands.ts";
import type { ChatFacts, ChatMenuGroups } from "./ChatFacts.ts";
import { chatMenuFeature } from "./feature.ts";

const { pavel, marina, ilya } = PEOPLE;
const DIRECT = CHATS.pavelMarina.id;

async function withFolders(unread = 0) {
  const client = await withGroup(3, unread);
  const { app } = client;
  for (const feature of [foldersFeature, chatMenuFeature, safetyFeature]) app.add(feature);
  const folders = () => app.slice(personalFolders).get().folders;
  await until(() => folders().length > 0);
  return {
    ...client,
    folders,
    folder: (title: string) => folders().find((folder) => folder.title === title) ?? { id: "", chatIds: [] },
    scope: () => app.slice(navigation).get().sidebarScope,
  };
}

function labelsOf(groups: ChatMenuGroups, facts: ChatFacts): string[] {
  return groups
    .flat()
    .filter((item) => item.isOffered(facts))
    .flatMap((item) => ("groups" in item ? labelsOf(item.groups(facts), facts) : item.label(facts)));
}

test.each<[Partial<ConversationSummary>, string]>([
  [
    { type: "dm" },
    "Отключить уведомления, Закрепить для меня, Добавить в пространство…, Очистить чат, Удалить чат у меня…",
  ],
  [{ space_id: "s", space_link_id: "l" }, "Закрепить для меня, Закрепить для всех, Убрать из пространства"],
  [{ type: "saved" }, "Закрепить для меня, Очистить чат"],
  [{ type: "channel", muted: true, channel: {} }, "Включить уведомления, Закрепить для меня"],
  [
    { space_id: "s", pin_state: [{ pin_kind: "space_wide", scope_type: "space", scope_id: "s" }] },
    "Отключить уведомления, Закрепить для меня, Открепить для всех",
  ],
])("the menu of %j", (fields, expected) => {
  const facts: ChatFacts = {
    chat: chat(fields),
    conversationId: "",
    place: "list",
    pinScope: defaultPinScope,
    folders: [],
    spaceFolders: [],
    organiserPage: null,
  };
  const everywhere = ["Пометить непрочитанным", "Новая папка…"];
  expect(
    labelsOf(CHAT_COMMANDS, facts)
      .filter((label) => !everywhere.includes(label))
      .join(", "),
  ).toBe(expected);
});

test("a folder counts its chats as they change, and lets go of the list when it is deleted", async () => {
  const { app, id, post, folder, scope, open, openChat } = await withFolders(2);
  expect(await app.do.folders.createPersonalFolder("срочное")).toMatch(/уже есть/);
  expect(await app.do.folders.createPersonalFolder("Смета", id)).toBe("");
  const folderId = folder("Смета").id;
  const unread = () => totalUnread(app).byFolder[folderId];
  expect([scope(), unread()]).toEqual([{ kind: "folder", id: folderId }, 2]);
  post("ещё");
  await until(() => unread() === 3);
  await app.do.chatActions.setConversationMuted(id, true);
  expect(unread()).toBe(0);

  await openChat(id);
  await app.do.folders.removeChatFromFolder(folderId, id);
  expect([folder("Смета").chatIds, open().activeConversationId]).toEqual([[], ""]);
  await app.do.folders.deletePersonalFolder(folderId);
  expect(scope()).toBeNull();
});

test("an older answer does not take a new folder away; a look at the window and a reconnect bring others", async () => {
  const { app, server, folder } = await withFolders();
  const held = server.faults.hold("GET /v1/folders", { times: 1 });
  const loading = refreshFoldersAndChannels(app);
  const older = await held.next();
  await app.do.folders.createPersonalFolder("Смета");
  older.release();
  await loading;
  expect(folder("Смета").id).not.toBe("");

  setInBackground(app, true);
  app.hurryEffects();
  await server.request(pavel.id, "POST /v1/folders", { title: "Из браузера" });
  app.resource(listLoads).lastListLoadAt = 0;
  setInBackground(app, false);
  await until(() => folder("Из браузера").id);

  await server.request(pavel.id, "POST /v1/folders", { title: "С телефона" });
  server.sockets.cut(pavel.id);
  await until(() => folder("С телефона").id);
});

test("a pin for everyone reaches the colleagues, who may not take it off", async () => {
  const { app, server, id, list, errorText } = await withFolders();
  await app.do.chatActions.pinConversation(id, "space_wide", defaultPinScope);
  expect([errorText(), server.requests("POST /v1/chat-pins")]).toEqual([
    "Закрепить для всех можно только в пространстве.",
    [],
  ]);

  await app.do.chatActions.pinConversation(CHATS.launch.id, "space_wide", defaultPinScope);
  const pin = () =>
    list()
      .byId.get(CHATS.launch.id)
      ?.pin_state?.find(({ pin_kind }) => pin_kind === "space_wide");
  await until(pin);
  await expect(server.request(ilya.id, `DELETE /v1/chat-pins/${pin()?.id}`)).rejects.toThrow(/администраторы/);
  await server.request(marina.id, `DELETE /v1/chat-pins/${pin()?.id}`);
  await until(() => !pin());
});

test("a refused deletion removes nothing; a deleted chat leaves its folder, and a failing list is no failure of it", async () => {
  const { app, server, list, folder, errorText } = await withFolders();
  const remove = () =>
    app.do.chatActions.confirmChatVisibilityChange(DIRECT, { mode: "delete", deleteHistoryForMe: true });
  server.faults.drop("POST /v1/conversations/:id/delete-chat", { times: 1 });
  await remove();
  expect(errorText()).toMatch(/^Не удалось изменить видимость чата\. Нет связи/);
  server.faults.refuse("POST /v1/conversations/:id/delete-chat", { status: 500, times: 1 });
  await remove();
  expect(errorText()).not.toBe("");
  expect(list().byId.has(DIRECT)).toBe(true);

  const failing = server.faults.refuse(LIST, { status: 400 });
  await remove();
  expect([errorText(), list().byId.has(DIRECT), folder("Срочное").chatIds]).toEqual(["", false, [CHATS.duty.id]]);
  failing.remove();

  server.post(marina.id, DIRECT, "Ты тут?");
  await until(() => list().byId.get(DIRECT)?.unread_count === 1);
  const { messages } = await server.request(pavel.id, `GET /v1/conversations/${DIRECT}/messages`);
  expect(messages).toMatchObject([{ body: "Ты тут?" }]);
});

test("blocking names the person at once; a question about a chat goes with the chat", async () => {
  const { app, server } = await withFolders();
  server.faults.hold("GET /v1/user-blocks");
  await app.do.chatActions.confirmChatVisibilityChange(DIRECT, { mode: "block", deleteHistoryForMe: false });
  await until(() => app.slice(safetyState).get().blockedUsers?.[0]?.user.display_name === marina.name);

  const conversationId = CHATS.assistant.id;
  app.do.navigation.showDialog({ type: "clear-chat", conversationId });
  await server.request(pavel.id, `POST /v1/conversations/${conversationId}/delete-chat`, { mode: "delete" });
  await until(() => !app.slice(navigation).get().dialog);
});

test("a group that the user is removed from leaves the folders and the groups shared with a colleague", async () => {
  const { app, server, folder } = await withFolders();
  app.add(contactPageFeature);
  const { id } = server.createGroup({ title: "Чужая", memberIds: [marina.id, pavel.id] });
  await app.do.folders.addChatToFolder(id, folder("Срочное").id);
  await loadSharedGroups(app, marina.id);
  const shared = () => app.slice(sharedGroups).get().sharedGroupsByUser[marina.id] ?? [];
  const places = () =>
    [folder("Срочное").chatIds, shared().map((group) => group.id)].flat().filter((held) => held === id);
  expect(places()).toHaveLength(2);
  expect(shared().filter(hasServiceState), "the clients of a common queue").toEqual([]);
  await server.request(marina.id, `DELETE /v1/conversations/${id}/members/${pavel.id}`);
  await until(() => places().length === 0);
});

test("a link keeps the chosen space; a search hit keeps the filter too", async () => {
  const { app, open, scope } = await withFolders();
  const space = { kind: "space", id: "any" } as const;
  app.do.navigation.selectSidebarScope(space);
  app.do.opening.openMessageLink({ conversationId: DIRECT, messageId: "" });
  await until(() => open().activeConversationId === DIRECT);
  expect(scope()).toEqual(space);

  app.do.navigation.selectSidebarFilter("channel");
  app.do.opening.openChatOrDiscussion({ conversationId: CHATS.news.id });
  expect([open().activeConversationId, app.slice(navigation).get().sidebarFilter]).toEqual([CHATS.news.id, "channel"]);
});
