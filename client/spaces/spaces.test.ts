import { describe, expect, test } from "vitest";
import { sampleServiceChat } from "../../platform/messenger/resources/serviceRequests/sampleRequests.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { groupsFeature } from "../chats/group/feature.ts";
import { groupDetailsState } from "../chats/group/groupState.ts";
import { toggleGroupMemberCandidate } from "../chats/picker/toggleGroupMemberCandidate.ts";
import { draftStore } from "../conversations/drafts/draftStore.ts";
import { findSpace, spaceList } from "../conversations/list/conversationList.ts";
import { startClient, startServer, until } from "../conversations/testing/runningClient.ts";
import { navigation } from "../frame/navigation/navigationState.ts";
import { statusLine } from "../frame/status/statusLine.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { Space, SpaceSnapshot } from "../records/space.ts";
import { spacesFeature } from "./feature.ts";
import { openSpaceGroupFromSettings } from "./groups/groupOpeners.ts";
import { findGroupEntry, orderedGroups } from "./groups/groupRules.ts";
import { handleCreateSpace, handleDeleteSpace, handleLeaveSpace } from "./lifecycle/spaceLifecycle.ts";
import { openSpacePicker } from "./members/openSpacePicker.ts";
import { loadSpaceGroupsSection, loadSpaceRoster } from "./spaceLoading.ts";
import { openSpace } from "./spaceState.ts";

const { pavel, marina, olga, anna, sergey } = PEOPLE;
const BANK = `/v1/spaces/${BANK_SPACE_ID}`;
const { signal } = new AbortController();

async function withSpacePage(personId: string = pavel.id) {
  const { server } = await startServer();
  const client = await startClient(server, { personId });
  const { app } = client;
  app.add(groupsFeature);
  app.add(spacesFeature);
  app.do.spaces.openSpaceSettings(BANK_SPACE_ID);
  await loadSpaceRoster(app, BANK_SPACE_ID, signal);
  return {
    ...client,
    server,
    snapshot: () => app.slice(openSpace).get().spaceSnapshot,
    place: () => app.slice(navigation).get(),
    errorText: () => app.slice(statusLine).get().errorText,
  };
}

describe("the open space", () => {
  test("groups renamed, made and lost during two loads are laid over both answers", async () => {
    const { app, server, list, snapshot } = await withSpacePage();
    // With its listener loaded, the news comes before the answers.
    await app.do.spaceFollowing.followGroup("", null);
    const held = server.faults.hold("GET /v1/spaces/:id/groups");
    const loads = [1, 2].map(() => loadSpaceGroupsSection(app, BANK_SPACE_ID, signal));
    await held.next();
    await held.next();
    await server.request(anna.id, `PATCH /v1/conversations/${CHATS.duty.id}/group`, { title: "Ночная смена" });
    await server.request(sergey.id, `DELETE /v1/conversations/${CHATS.committee.id}/members/${pavel.id}`);
    const made = await server.request<ConversationSummary>(olga.id, "POST /v1/conversations/channel", {
      title: "Дизайн",
      space_id: BANK_SPACE_ID,
      space_group_visibility: "public",
    });
    await until(() => list().byId.has(made.id));
    const client = sampleServiceChat("Ирина Лаврова");
    await app.do.spaceFollowing.followGroup(client.id, list().byId.get(client.id) ?? null);
    held.remove();
    await Promise.all(loads);

    const titles = orderedGroups(snapshot()).map(({ conversation }) => conversation.title);
    expect(titles).toEqual(expect.arrayContaining(["Ночная смена", "Дизайн", CHATS.news.title]));
    for (const title of [CHATS.committee.title, CHATS.duty.title, "Ирина Лаврова"]) expect(titles).not.toContain(title);
  });

  test("a late roster undoes no change, and a late change is not shown on another space's page", async () => {
    const { app, server, snapshot } = await withSpacePage();
    const roster = server.faults.hold("GET /v1/spaces/:id/members", { times: 1 });
    const loading = loadSpaceRoster(app, BANK_SPACE_ID, signal);
    await roster.next();
    await app.do.spaceActions.handleRemoveSpaceMember(olga.id);
    roster.remove();
    await loading;
    expect(snapshot()?.members?.map(({ user_id }) => user_id)).not.toContain(olga.id);

    const { space } = await server.request<SpaceSnapshot>(pavel.id, "POST /v1/spaces", { title: "Филиал" });
    const rename = server.faults.hold("PATCH /v1/spaces/:id");
    const saving = app.do.spaceActions.handleSaveSpaceTitle("Банк");
    await rename.next();
    app.do.spaces.openSpaceSettings(space.id);
    await loadSpaceRoster(app, space.id, signal);
    rename.remove();
    await saving;
    expect([snapshot()?.space.title, findSpace(app, BANK_SPACE_ID)?.title]).toEqual(["Филиал", "Банк"]);
  });

  test("a photo that is still being made ready reaches its space from another page", async () => {
    const { app, server } = await withSpacePage();
    const ready = Promise.withResolvers<File>();
    const uploading = app.do.spaceActions.handleUpdateSpacePhoto(ready.promise);
    await until(() => app.slice(statusLine).get().busy);
    app.do.navigation.closeDetailsPanel();
    ready.resolve(new File(["x"], "a.png", { type: "image/png" }));
    expect(await uploading).toBe(true);
    expect(server.requests("PUT /v1/spaces/:id/photo")).toHaveLength(1);
  });

  test("a lost connection keeps the picked people and says so; a double press sends once", async () => {
    const { app, server, place, errorText } = await withSpacePage();
    const ADD = "POST /v1/spaces/:id/members";
    await app.do.spaceActions.handleRemoveSpaceMember(olga.id);
    openSpacePicker(app, BANK_SPACE_ID);
    toggleGroupMemberCandidate(app, { id: olga.id, label: olga.name });
    const cut = server.faults.drop(ADD);
    await app.do.spaceActions.addPickedMembers();
    expect(errorText()).toContain("Не удалось добавить участников в пространство");
    cut.remove();
    const before = server.requests(ADD).length;
    await Promise.all([app.do.spaceActions.addPickedMembers(), app.do.spaceActions.addPickedMembers()]);
    expect(server.requests(ADD)).toHaveLength(before + 1);
    expect(place().detailsPanel?.type).toBe("space-details");
  });

  test("an administrator follows a new title and a lost role, and loses the last space with its page", async () => {
    const { app, server, list, snapshot, place } = await withSpacePage(marina.id);
    await server.request(pavel.id, `PATCH ${BANK}`, { title: "Банк" });
    await server.request(pavel.id, `PATCH ${BANK}/members/${marina.id}`, { role: "member" });
    await until(() => snapshot()?.current_user_role === "member" && findSpace(app, BANK_SPACE_ID)?.title === "Банк");
    expect(app.slice(spaceList).get().ownRoles).toEqual({ [BANK_SPACE_ID]: "member" });
    expect(app.slice(statusLine).get().notice?.text).toBe("Вы больше не администратор пространства «Банк».");
    await server.request(pavel.id, `DELETE ${BANK}/members/${marina.id}`);
    await until(() => app.slice(spaceList).get().spaces.length === 0);
    expect(place()).toMatchObject({ detailsPanel: null, sidebarScope: null });
    expect(list().byId.has(CHATS.launch.id)).toBe(false);
  });

  test.each(["a colleague", "the user"])("a space that %s takes away goes in one sentence, or in none", async (by) => {
    const { app, server, list, open, openChat } = await withSpacePage(marina.id);
    const notices: string[] = [];
    app.slice(statusLine).store.subscribe(({ notice }, before) => {
      if (notice && notice !== before.notice) notices.push(notice.text);
    });
    await openChat(CHATS.launch.id);
    app.do.drafts.applyComposerSnapshot({ body: "Недописано", mentions: [] });
    const title = findSpace(app, BANK_SPACE_ID)?.title;
    if (by === "the user") await handleLeaveSpace(app, BANK_SPACE_ID);
    else await server.request(pavel.id, `DELETE ${BANK}/members/${marina.id}`);
    await until(() => !findSpace(app, BANK_SPACE_ID) && open().activeConversationId === "");
    await until(() => list().conversations.every(({ space_id }) => space_id !== BANK_SPACE_ID));

    // The space's own event is followed within a second.
    const asked = server.requests("GET /v1/spaces").length;
    await until(() => server.requests("GET /v1/spaces").length > asked);
    expect(notices).toEqual(by === "the user" ? [] : [`Вы больше не состоите в пространстве «${title}».`]);
    const [draft] = app.resource(draftStore).draftsOf(CHATS.launch.id);
    expect(draft?.body).toBe(by === "the user" ? undefined : "Недописано");
  });

  test.each([403, 404])("a space that is missing and answers %i is parted with", async (status) => {
    const { app, server } = await withSpacePage();
    server.faults.prepare("GET /v1/spaces", { spaces: [] });
    server.faults.refuse("GET /v1/spaces/:id", { status });
    await app.do.listLoading.refreshSpaces();
    await until(() => !findSpace(app, BANK_SPACE_ID));
  });

  test("a group that is only managed is followed, and stays out of the chat list until it is joined", async () => {
    const { app, server, list, snapshot } = await withSpacePage(marina.id);
    await loadSpaceGroupsSection(app, BANK_SPACE_ID, signal);
    await server.request(anna.id, `PATCH /v1/conversations/${CHATS.duty.id}/group`, { title: "Ночная смена" });
    await until(() => findGroupEntry(snapshot(), CHATS.duty.id)?.conversation.title === "Ночная смена");
    const entry = findGroupEntry(snapshot(), CHATS.duty.id);
    expect(entry?.conversation).not.toHaveProperty("last_message_preview");
    if (entry) openSpaceGroupFromSettings(app, BANK_SPACE_ID, entry);
    await until(() => app.slice(groupDetailsState).get().groupDetails?.members?.length);
    expect(list().byId.has(CHATS.duty.id)).toBe(false);
    await app.do.groupActions.joinSpaceChatSelf();
    expect(list().byId.get(CHATS.duty.id)?.role).toBe("admin");
  });

  test("a space whose answer was lost is found, not made again", async () => {
    const { app, server, snapshot } = await withSpacePage();
    const title = ` ${findSpace(app, BANK_SPACE_ID)?.title} `;
    server.faults.drop("POST /v1/spaces", { lose: "answer" });
    server.faults.drop("GET /v1/spaces");
    await expect(handleCreateSpace(app, title)).rejects.toThrow(Error);
    await expect(handleCreateSpace(app, title)).rejects.toThrow(Error);
    server.faults.clear();
    await handleCreateSpace(app, title);
    const { spaces } = await server.request<{ spaces: Space[] }>(pavel.id, "GET /v1/spaces");
    expect(spaces.map(({ id }) => id)).toEqual([BANK_SPACE_ID, snapshot()?.space.id]);
  });

  test("a new administrator manages the groups she is in, and still does after leaving one", async () => {
    const { app, server, snapshot } = await withSpacePage(olga.id);
    const { id } = await server.request<ConversationSummary>(anna.id, "POST /v1/conversations/group", {
      title: "Дизайн",
      space_id: BANK_SPACE_ID,
      member_ids: [olga.id],
    });
    const chat = () => findGroupEntry(snapshot(), id)?.conversation;
    await loadSpaceGroupsSection(app, BANK_SPACE_ID, signal);
    expect(chat()?.group_capabilities?.can_manage_members).toBe(false);
    await server.request(pavel.id, `PATCH ${BANK}/members/${olga.id}`, { role: "admin" });
    await until(() => chat()?.group_capabilities?.can_manage_members);
    await server.request(olga.id, `POST /v1/conversations/${id}/members`, { member_ids: [sergey.id] });
    await app.do.groupActions.exitGroup("leave", chat());
    await until(() => chat()?.management_only);
  });

  test("a deletion whose answer was lost ends well at the next press", async () => {
    const { app, server, list, place } = await withSpacePage();
    const cut = server.faults.drop("POST /v1/spaces/:id/delete", { lose: "answer" });
    await expect(handleDeleteSpace(app, BANK_SPACE_ID)).rejects.toThrow(Error);
    cut.remove();
    await handleDeleteSpace(app, BANK_SPACE_ID);
    expect([findSpace(app, BANK_SPACE_ID), place().detailsPanel]).toEqual([undefined, null]);
    expect(list().conversations.filter(({ space_id }) => space_id === BANK_SPACE_ID)).toEqual([]);
  });
});

test("the server refuses what a role does not allow", async () => {
  const { server } = await startServer();
  const duty = `${BANK}/groups/${CHATS.duty.id}`;
  const refused = [
    [olga, `PATCH ${BANK}`, { title: "Моё" }, 403],
    [olga, `POST ${BANK}/members`, { user_ids: [] }, 403],
    [olga, `DELETE ${BANK}/members/${anna.id}`, undefined, 403],
    [olga, `GET ${duty}`, undefined, 404],
    [olga, `GET /v1/conversations/${CHATS.duty.id}/group`, undefined, 404],
    [anna, `POST ${BANK}/groups/${CHATS.launch.id}/become-admin`, undefined, 403],
    [marina, `PATCH ${BANK}/members/${olga.id}`, { role: "admin" }, 403],
    [marina, `DELETE ${BANK}/members/${pavel.id}`, undefined, 403],
    [marina, `POST ${BANK}/delete`, undefined, 403],
    [marina, `POST ${duty}/take-ownership`, undefined, 403],
    [marina, `PATCH ${duty}/members/${anna.id}`, { role: "member" }, 403],
    [olga, `PATCH ${BANK}/groups/${CHATS.news.id}/members/${olga.id}`, { role: "admin" }, 403],
    [pavel, `POST ${BANK}/leave`, undefined, 409],
  ] as const;
  for (const [person, route, body, status] of refused) {
    await expect(server.request(person.id, route, body), route).rejects.toMatchObject({ status });
  }
});
