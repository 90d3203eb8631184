import { expect, test } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import { userFactsOf } from "../display/userFacts.ts";
import { totalUnread } from "../list/listViews.ts";
import { matchesSidebarFilter } from "../list/sidebarFilterRules.ts";
import { LIST, until, withGroup } from "../testing/runningClient.ts";
import { spaceFoldersFeature } from "./feature.ts";
import {
  handleSetFolderHiddenFromAllChats,
  handleSpaceFolderDeleted,
  handleSpaceFolderSaved,
} from "./spaceFolderHandlers.ts";
import { loadOf, loadSpaceFolderList, refreshAllSpaceFolders } from "./spaceFolderLoading.ts";
import { spaceFolders } from "./spaceFolders.ts";

const { pavel, marina, vera } = PEOPLE;
const FOLDERS = "GET /v1/spaces/:id/folders";
const SPACE = `/v1/spaces/${BANK_SPACE_ID}`;

async function withSpaceFolders() {
  const client = await withGroup(1);
  const { app } = client;
  app.add(spaceFoldersFeature);
  const folders = () => app.slice(spaceFolders).get().folders;
  await until(() => folders().length > 0);
  const [retail] = folders();
  if (!retail) throw new Error("The sample space has no folder");
  const place = () => app.slice(navigation).get();
  return {
    ...client,
    retail,
    place,
    titles: () => folders().map(({ title }) => title),
    shown: () =>
      client
        .list()
        .conversations.filter((chat) =>
          matchesSidebarFilter(chat, { filter: "all", scope: place().sidebarScope }, userFactsOf(app)),
        ),
  };
}

test("a folder counts its chats as they change, and hiding it takes them out of all chats only", async () => {
  const { app, server, retail, list, shown } = await withSpaceFolders();
  const before = totalUnread(app);
  server.post(marina.id, CHATS.launch.id, "Ещё одно");
  await until(() => totalUnread(app).total === before.total + 1);
  const inFolder = (before.byFolder[retail.id] ?? 0) + 1;
  expect(totalUnread(app).byFolder[retail.id]).toBe(inFolder);

  await handleSetFolderHiddenFromAllChats(app, retail, true);
  expect(shown()).not.toContain(list().byId.get(CHATS.launch.id));
  expect(totalUnread(app)).toMatchObject({
    total: before.total + 1,
    byFilter: { all: (before.byFilter.all ?? 0) + 1 - inFolder },
    byFolder: { [retail.id]: inFolder },
  });
});

test("an answer from before a save or a deletion undoes neither", async () => {
  const { app, server, retail, titles } = await withSpaceFolders();
  const held = server.faults.hold(FOLDERS, { times: 1 });
  const load = loadSpaceFolderList(app, BANK_SPACE_ID);
  const stale = await held.next();
  // Without the socket, no event can repair what the stale answer would break.
  app.stop();
  const made = await server.request<SpaceFolder>(pavel.id, `POST ${SPACE}/folders`, { title: "Кредиты" });
  handleSpaceFolderSaved(app, made, true);
  handleSpaceFolderDeleted(app, BANK_SPACE_ID, retail.id);
  stale.release();
  await load;
  expect(titles()).toContain("Кредиты");
  expect(titles()).not.toContain(retail.title);
});

test("when a colleague takes the user off a folder's list, the list that showed it shows the space", async () => {
  const { app, server, retail, titles, place } = await withSpaceFolders();
  app.do.navigation.selectSidebarScope({ kind: "spaceFolder", id: retail.id });
  const strict = { title: retail.title, visibility: "strict_members", member_ids: [marina.id] };
  await server.request(marina.id, `PATCH ${SPACE}/folders/${retail.id}`, strict);
  await until(() => !titles().includes(retail.title));
  expect(place().sidebarScope).toEqual({ kind: "space", id: BANK_SPACE_ID });
});

test("an agent's link follows the chat, is counted once, and outlives a list that doesn't name it", async () => {
  const { app, server, retail, shown, list } = await withSpaceFolders();
  const withoutLinks = await server.request<{ conversations: ConversationSummary[] }>(pavel.id, LIST);
  const fault = server.faults.prepare(LIST, withoutLinks);
  await server.request(marina.id, `POST ${SPACE}/folders/${retail.id}/agent-links`, { virtual_user_id: vera.id });
  app.do.navigation.selectSidebarScope({ kind: "spaceFolder", id: retail.id });
  const link = () => shown().find((chat) => chat.open_target_user_id === vera.id);
  await until(link);
  await app.do.listLoading.refreshConversationListAnew();
  fault.remove();
  const { total } = totalUnread(app);
  server.post(vera.id, CHATS.assistant.id, "Готово");
  await until(() => link()?.last_message_preview === "Готово");
  expect(totalUnread(app).total).toBe(total + 1);

  await server.request(marina.id, `DELETE ${SPACE}/folders/${retail.id}/agent-links/${vera.id}`);
  await until(() => !list().conversations.some((chat) => chat.space_link_id));
  expect(list().byId.has(CHATS.assistant.id)).toBe(true);
});

test.each([
  { status: 403, askedAgain: false },
  { status: 502, askedAgain: true },
])("after a $status the folders stay; a reconnection asks again: $askedAgain", async ({ status, askedAgain }) => {
  const { app, server, titles } = await withSpaceFolders();
  server.faults.refuse(FOLDERS, { status, times: 1 });
  await loadSpaceFolderList(app, BANK_SPACE_ID);
  expect(titles()).toContain("Розница");
  await refreshAllSpaceFolders(app, true);
  expect(loadOf(app, BANK_SPACE_ID).failure === null).toBe(askedAgain);
});
