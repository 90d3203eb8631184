import { describe, expect, test } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { draftStore } from "../../conversations/drafts/draftStore.ts";
import { mentionState } from "../../conversations/mentions/mentionState.ts";
import { contextBackLabel, returnContext } from "../../conversations/opening/returnContext.ts";
import { outbox } from "../../conversations/sending/outbox.ts";
import { until, withGroup } from "../../conversations/testing/runningClient.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { saveChannelSettings } from "../channel/saveChannelSettings.ts";
import { contactPageFeature } from "../contact/feature.ts";
import { memberSelection } from "../picker/memberSelection.ts";
import { toggleGroupMemberCandidate } from "../picker/toggleGroupMemberCandidate.ts";
import { handleCreateGroup, selectGroupSpaceType } from "./creation/groupCreation.ts";
import { groupsFeature } from "./feature.ts";
import { groupDetailsState, newGroupForm } from "./groupState.ts";

const { pavel, marina, olga, anna, vera } = PEOPLE;
const CREATE = "POST /v1/conversations/group";

async function withGroupPages() {
  const client = await withGroup(3);
  const { app, open } = client;
  app.add(groupsFeature);
  app.add(contactPageFeature);
  return {
    ...client,
    page: () => app.slice(navigation).get().detailsPanel?.type,
    members: () =>
      app
        .slice(groupDetailsState)
        .get()
        .groupDetails?.members?.map(({ user_id }) => user_id),
    wayBack: () => contextBackLabel(app.slice(returnContext).get(), open().activeConversationId),
    openEntry: () => client.list().byId.get(open().activeConversationId),
    async openPage(id: string) {
      await client.openChat(id);
      await app.do.groups.openGroupDetails(id);
    },
  };
}

describe("making a group", () => {
  test("a refused title stays in the form, a double press makes one group, and a refused photo loses none", async () => {
    const { app, server, page, errorText, openEntry } = await withGroupPages();
    const form = app.slice(newGroupForm);
    app.do.groupCreation.startGroupCreation(true);
    toggleGroupMemberCandidate(app, { id: olga.id, label: olga.name });
    form.set({ newGroupTitle: "я".repeat(201) });
    await handleCreateGroup(app);
    expect(errorText()).toBe("Введите название не длиннее 200 символов.");
    expect(form.get().newGroupTitle).toHaveLength(201);

    server.faults.refuse("PUT /v1/conversations/:id/photo", { status: 500 });
    form.set({ newGroupTitle: "Смена", newGroupAvatarDraft: new File(["x"], "a.png", { type: "image/png" }) });
    await Promise.all([handleCreateGroup(app), handleCreateGroup(app)]);
    expect(server.requests(CREATE)).toHaveLength(2);
    expect(openEntry()).toMatchObject({ type: "group", title: "Смена", member_count: 2 });
    expect(errorText()).toContain("Группа создана, но фото не удалось загрузить: ");
    expect(page()).toBeUndefined();
  });

  test("nothing that was given up is part of the next group", async () => {
    const { app, openChat, id } = await withGroupPages();
    app.do.groupCreation.startGroupCreation();
    toggleGroupMemberCandidate(app, { id: olga.id, label: olga.name });
    app.slice(newGroupForm).set({ newGroupTitle: "Смена" });
    await openChat(id);
    app.do.groupCreation.startGroupCreation();
    expect(app.slice(memberSelection).get().selectedGroupMembers).toEqual([]);
    expect(app.slice(newGroupForm).get().newGroupTitle).toBe("");
  });

  test("a group whose answer was lost is found, not made again", async () => {
    const { app, server, openEntry } = await withGroupPages();
    const made = async () => {
      const { conversations } = await server.request<{ conversations: ConversationSummary[] }>(
        pavel.id,
        "GET /v1/conversations",
      );
      return conversations.flatMap(({ id, title }) => (title === "Смена" ? id : []));
    };
    app.do.groupCreation.startGroupCreation();
    server.sockets.refuse();
    server.sockets.cut();
    server.faults.drop(CREATE, { lose: "answer" });
    server.faults.drop("GET /v1/conversations");
    app.slice(newGroupForm).set({ newGroupTitle: "Смена" });
    await handleCreateGroup(app);
    server.faults.clear();
    await handleCreateGroup(app);
    expect(await made()).toEqual([openEntry()?.id]);
  });

  test("a late answer lists the group, but leaves the user where they have gone", async () => {
    const { app, server, id, list, open, openChat } = await withGroupPages();
    app.do.groupCreation.startGroupCreation();
    app.slice(newGroupForm).set({ newGroupTitle: "Смена" });
    const held = server.faults.hold(CREATE);
    const creating = handleCreateGroup(app);
    await openChat(id);
    held.remove();
    await creating;
    expect(list().conversations.map(({ title }) => title)).toContain("Смена");
    expect(open().activeConversationId).toBe(id);
  });

  test("whoever has gone elsewhere is told that the group was not made", async () => {
    const { app, server, id, errorText, openChat } = await withGroupPages();
    app.do.groupCreation.startGroupCreation();
    app.slice(newGroupForm).set({ newGroupTitle: "я".repeat(201) });
    const held = server.faults.hold(CREATE);
    const creating = handleCreateGroup(app);
    await openChat(id);
    held.remove();
    await creating;
    expect(errorText()).toBe("Введите название не длиннее 200 символов.");
  });

  test("a public channel takes the people of its space, and only agents after that", async () => {
    const { app, openEntry, openPage, members, page } = await withGroupPages();
    app.do.navigation.selectSidebarScope({ kind: "space", id: BANK_SPACE_ID });
    app.do.groupCreation.startGroupCreation(true);
    selectGroupSpaceType(app, "public");
    app.slice(newGroupForm).set({ newGroupTitle: "Объявления" });
    await handleCreateGroup(app);
    expect(openEntry()).toMatchObject({ type: "channel", space_group_visibility: "public", member_count: 10 });

    const conversationId = openEntry()?.id ?? "";
    await openPage(conversationId);
    expect(await app.do.groupActions.removeGroupMember(olga.id)).toBe(false);
    app.do.navigation.openDetailsPanel({ type: "group-add-members", conversationId });
    toggleGroupMemberCandidate(app, { id: vera.id, label: vera.name });
    await app.do.groupActions.addGroupMembers();
    expect(members()).toContain(vera.id);
    expect(page()).toBe("group-details");
  });
});

describe("a group that changes", () => {
  test("the count, the mention list and the page follow whoever joins and leaves", async () => {
    const { app, server, id, openPage, members } = await withGroupPages();
    const mentions = () => app.slice(mentionState).get();
    const offered = () => mentions().mentionCandidates.map(({ user_id }) => user_id);
    await openPage(id);
    await until(() => offered().length === 2);

    // One in and one out: the count alone would not tell.
    await server.request(pavel.id, `POST /v1/conversations/${id}/members`, { member_ids: [olga.id] });
    await server.request(marina.id, `POST /v1/conversations/${id}/group-actions`, { action: "leave" });
    await expect.poll(offered).toEqual([pavel.id, olga.id]);
    await server.request(pavel.id, `POST /v1/conversations/${id}/members`, { member_ids: [anna.id] });
    await expect.poll(() => mentions().mentionMemberCount).toBe(3);
    await until(() => members()?.join() === [pavel.id, olga.id, anna.id].join());
  });

  test("after handing over, a lost right is refused in words, and being removed closes the page", async () => {
    const { app, server, id, entry, openPage, page, members, errorText } = await withGroupPages();
    const { groupActions } = app.do;
    await openPage(id);
    await expect(groupActions.exitGroup("leave")).rejects.toThrow("Сначала передайте владение");
    await groupActions.transferGroupOwnership(marina.id);
    expect(entry()).toMatchObject({ role: "admin", owner_user_id: marina.id });

    await server.request(marina.id, `PATCH /v1/conversations/${id}/members/${pavel.id}`, { role: "member" });
    expect(await groupActions.renameGroup("Другое")).toBe(false);
    expect(errorText()).toContain("Это могут только администраторы.");

    await server.request(marina.id, `DELETE /v1/conversations/${id}/members/${pavel.id}`);
    await until(() => !entry());
    expect([page(), members()]).toEqual([undefined, undefined]);
  });

  test("whoever leaves by themselves is told nothing, and leaves no words behind", async () => {
    const { app, server, id, open, openPage } = await withGroupPages();
    await openPage(id);
    await app.do.groupActions.transferGroupOwnership(marina.id);
    server.faults.drop("POST /v1/conversations/:id/messages");
    await app.do.sending.sendMessage(id, { kind: "text", body: "Не дошло" });
    app.do.drafts.applyComposerSnapshot({ body: "Недописано", mentions: [] });
    const answer = server.faults.hold("POST /v1/conversations/:id/group-actions");
    const leaving = app.do.groupActions.exitGroup("leave");
    // Its event comes first.
    await until(() => open().activeConversationId === "");
    (await answer.next()).release();
    await leaving;
    expect(app.slice(statusLine).get().notice).toBeNull();
    expect([app.resource(outbox).messages, app.resource(draftStore).ids]).toEqual([[], []]);
  });

  test("deleting a group that has gone meanwhile, unheard, still takes it away", async () => {
    const { app, server, id, entry, openPage, page } = await withGroupPages();
    await openPage(id);
    server.sockets.refuse();
    server.sockets.cut();
    await server.request(pavel.id, `POST /v1/conversations/${id}/group-actions`, { action: "delete_for_all" });
    await app.do.groupActions.exitGroup("delete_for_all");
    expect([entry(), page()]).toEqual([undefined, undefined]);
  });

  test("a group becomes a channel, whose settings are saved only against their revision", async () => {
    const { app, server, openPage, openEntry } = await withGroupPages();
    const { id } = CHATS.launch;
    await openPage(id);
    await app.do.groupActions.convertGroupToChannel();
    expect(openEntry()).toMatchObject({ type: "channel", calls_enabled: false, channel: { revision: 1 } });
    await expect(server.request(olga.id, `POST /v1/conversations/${id}/messages`, { body: "x" })).rejects.toThrow();

    const settings = { revision: 1, comments_enabled: false, author_mode: "channel" } as const;
    await saveChannelSettings(app, id, settings);
    expect(openEntry()?.channel).toMatchObject({ ...settings, revision: 2 });
    await expect(saveChannelSettings(app, id, settings)).rejects.toThrow("уже изменил другой администратор");
  });

  test("a manager of the space sets up a channel he is not in, and gets no chat by it", async () => {
    const { app, server, list } = await withGroupPages();
    const { id } = await server.request<{ id: string }>(anna.id, "POST /v1/conversations/channel", {
      title: "Новости",
      space_id: BANK_SPACE_ID,
    });
    const shown = () => app.slice(groupDetailsState).get().groupDetails?.conversation;
    await app.do.groups.openGroupDetails(id);
    expect(shown()).toMatchObject({ management_only: true, capabilities: { can_manage: true } });
    const revision = shown()?.channel?.revision ?? 0;
    await saveChannelSettings(app, id, { revision, comments_enabled: true, author_mode: "sender" });
    expect(shown()?.channel).toMatchObject({ revision: revision + 1, comments_enabled: true, author_mode: "sender" });
    expect(list().byId.has(id)).toBe(false);
  });
});

describe("finding the way", () => {
  test("a slow page does not open over another chat", async () => {
    const { app, server, id, openChat, page } = await withGroupPages();
    const held = server.faults.hold("GET /v1/conversations/:id/group");
    const opening = app.do.groups.openGroupDetails(id);
    await openChat(CHATS.duty.id);
    held.remove();
    await opening;
    expect(page()).toBeUndefined();
  });

  test("a chat opened from a mention leads back to that message, until another chat is chosen", async () => {
    const { app, id, idOf, open, openChat, settled, wayBack } = await withGroupPages();
    const followMention = () => app.do.returns.openDirectChatFromHere(marina.id, { sourceMessageId: idOf(2) });
    await openChat(id);
    await followMention();
    expect(wayBack()).toBe("Назад к чату");
    await app.do.returns.goBackFromChat();
    await settled();
    expect(open()).toMatchObject({ activeConversationId: id, focusMessageId: idOf(2) });

    await followMention();
    await openChat(id);
    await openChat(CHATS.pavelMarina.id);
    expect(wayBack()).toBe("");
  });

  test("a member's chat leads back to the page it was opened from, also when that is not the open chat's", async () => {
    const { app, id, openChat, page } = await withGroupPages();
    await openChat(CHATS.duty.id);
    await app.do.groups.openGroupDetails(id);
    await app.do.returns.openDirectChatFromHere(marina.id, { reopenGroupDetails: true });
    await app.do.returns.goBackFromChat();
    await until(page);
    expect(app.slice(navigation).get().detailsPanel).toEqual({ type: "group-details", conversationId: id });
  });

  test("a shared group leads back to the person's page; their own chat and a closed page need no way back", async () => {
    const { app, id, idOf, openChat, page, wayBack } = await withGroupPages();
    await openChat(CHATS.pavelMarina.id);
    app.do.contactPage.openPeerContactPanel();
    await app.do.contactPage.openContactDirectChat(marina.id);
    expect([page(), wayBack()]).toEqual([undefined, ""]);

    await openChat(id);
    app.do.contactPage.openMessageSenderContact(marina.id, idOf(2));
    app.do.navigation.closeDetailsPanel();
    expect(wayBack()).toBe("");

    app.do.contactPage.openSharedGroupFromContact(marina.id, id);
    expect(wayBack()).toBe("К профилю контакта");
    await app.do.returns.goBackFromChat();
    expect(app.slice(navigation).get().detailsPanel).toEqual({ type: "contact", userId: marina.id });
  });
});
