import { describe, expect, test, vi } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { Attachment } from "../records/message.ts";
import { deferredWrites } from "./deferredWrite.ts";
import { composerState } from "./drafts/composerState.ts";
import { repairImportedCachedMessages } from "./history/importedRepair.ts";
import { threadCache } from "./history/threadCache.ts";
import { threadModes } from "./messages/threadModeState.ts";
import { reactionNotices } from "./reading/unseenReactions.ts";
import { HISTORY, LIST, numbered, startClient, until, withGroup, testOfWebStorage } from "./testing/runningClient.ts";

const { pavel, marina } = PEOPLE;
const DIRECT = CHATS.pavelMarina.id;
const MESSAGES = "/v1/conversations/:id/messages";

describe("an answer that events have overtaken", () => {
  test.each([
    ["send", `POST ${MESSAGES}`],
    ["reaction", `POST ${MESSAGES}/:message/reactions`],
  ])("that of a %s takes no later reaction back", async (action, route) => {
    const { app, server, id, idOf, open, openChat, send } = await withGroup(1);
    const reactions = () => open().openWindow.messages.at(-1)?.reactions;
    await openChat(id);
    const held = server.faults.hold(route, { times: 1 });
    const done = action === "send" ? send("Привет") : app.do.messageActions.toggleMessageReaction(id, idOf(1), "👍");
    const answer = await held.next();
    const path = `/v1/conversations/${id}/messages/${server.messages(id).at(-1)?.id}/reactions`;
    await server.request(marina.id, `POST ${path}`, { emoji: "🔥" });
    await until(() => reactions()?.at(-1)?.emoji === "🔥");
    answer.release();
    expect([await done, reactions()?.at(-1)?.emoji]).toEqual([true, "🔥"]);
  });

  test("a chat's copy takes neither a later message nor a later reading back", async () => {
    const { app, server, id, idOf, openChat, post, entry } = await withGroup(3, 2);
    await openChat(id);
    const held = server.faults.hold("POST /v1/conversations/:id/mentions/read", { times: 1 });
    const done = app.do.reading.markChatMentionsRead([idOf(3)]);
    const answer = await held.next();
    await app.do.reading.markConversationRead(id, idOf(2));
    post("Новое");
    await until(() => entry()?.last_message_preview === "Новое");
    answer.release();
    await done;
    expect(entry()).toMatchObject({ unread_count: 2, last_message_preview: "Новое" });
  });

  test("that of a pin leaves the bar where it was pressed meanwhile", async () => {
    const { app, server, id, idOf, openChat, entry } = await withGroup(2);
    await server.request(marina.id, `POST /v1/conversations/${id}/messages/${idOf(1)}/pin`);
    await openChat(id);
    const held = server.faults.hold(`POST ${MESSAGES}/:message/pin`);
    const done = app.do.messageActions.setMessagePinned(id, idOf(2), true);
    const answer = await held.next();
    await until(() => entry()?.pinned_messages?.length === 2);
    app.do.threadModes.openPinnedMessage(idOf(2), idOf(1));
    answer.release();
    await done;
    expect(app.slice(threadModes).get().pinnedBarId).toBe(idOf(1));
  });

  test("a first unread message that was deleted doesn't take the others' count along", async () => {
    const { app, server, id, idOf, entry, settled } = await withGroup(4, 3);
    const deleted = server.request(pavel.id, `DELETE /v1/conversations/${id}/messages/${idOf(2)}`);
    app.do.opening.selectConversation(id);
    await deleted;
    await settled();
    await expect.poll(entry).toMatchObject({ unread_count: 2, oldest_unread_message_id: idOf(3) });
  });

  test("a link to a message that was deleted leads to the first unread one", async () => {
    const { app, server, id, idOf, open } = await withGroup(9, 5);
    const [firstUnreadId, messageId] = [idOf(5), idOf(7)];
    await server.request(pavel.id, `DELETE /v1/conversations/${id}/messages/${messageId}`);
    app.do.opening.openMessageLink({ conversationId: id, messageId });
    await until(() => open().scrollTarget?.kind === "unread");
    expect(open()).toMatchObject({ scrollTarget: { messageId: firstUnreadId }, focusMessageId: "" });
  });
});

describe("no gap is hidden", () => {
  testOfWebStorage("by a cached window that missed messages while the app was closed", async () => {
    const { app, server, id, idOf, openChat, post } = await withGroup(70, 69);
    await openChat(id);
    app.resource(deferredWrites).flush();
    app.stop();
    numbered(71, 200).forEach(post);

    const restarted = await startClient(server);
    post("Сообщение 201");
    await until(() => restarted.list().byId.get(id)?.unread_count === 200);
    restarted.app.do.opening.selectConversation(id);
    expect([restarted.bodies(), restarted.open().hasNewerHistory]).toEqual([numbered(1, 70), true]);
    await restarted.settled();
    expect(restarted.open().scrollTarget?.messageId).toBe(idOf(2));
    while (restarted.open().hasNewerHistory) await restarted.app.do.paging.loadNewerMessages();
    expect(restarted.bodies()).toEqual(numbered(1, 201));
  });

  test("by a list that is behind", async () => {
    const { server, id, open, openChat, post } = await withGroup(3, 2);
    server.faults.hold(LIST);
    server.sockets.refuse();
    server.sockets.cut();
    numbered(4, 150).forEach(post);
    await openChat(id);
    expect(open().hasNewerHistory).toBe(true);
  });

  test("by a message sent from far up, when the way to the end fails", async () => {
    const { app, server, id, idOf, open, openChat, bodies, send, settled } = await withGroup(300, 200);
    await openChat(id);
    server.faults.refuse(HISTORY, { status: 500, times: 1 });
    await send("Сообщение 301");
    await settled();
    app.do.history.focusMessage(idOf(60));
    await settled();
    while (open().hasNewerHistory) await app.do.paging.loadNewerMessages();
    expect(bodies()).toEqual(numbered(11, 301));
  });
});

test("a message deleted for all leaves the thread, the list and the reply that was being written", async () => {
  const { app, id, idOf, openChat, bodies, entry } = await withGroup(2);
  await openChat(id);
  app.do.drafts.selectReplyTarget(idOf(2));
  await app.do.messageActions.deleteOpenChatMessageForAll(id, idOf(2));
  expect([bodies(), app.slice(composerState).get().composerReplyTarget]).toEqual([numbered(1, 1), null]);
  await expect.poll(entry).toMatchObject({ last_message_preview: "Сообщение 1", unread_count: 0 });
});

test("an edit takes the last mention and attachment away, whose empty lists the server leaves out", async () => {
  const { app, server, id, idOf, open, openChat } = await withGroup(1);
  await openChat(id);
  const shown = () => open().openWindow.messages[0];
  const attachments = [{ id: "photo", kind: "image" } as Attachment];
  app.do.messages.patchMessage(idOf(1), id, {
    attachments,
    mentions: [{ user_id: pavel.id, label: "Павел", start: 0, end: 5 }],
  });
  const { mentions: _, attachments: __, ...payload } = { ...shown(), body: "Без них" };
  server.publish(pavel.id, { type: "message.updated", conversation_id: id, payload });
  await until(() => shown()?.body === "Без них");
  expect(shown()).toMatchObject({ attachments: [], mentions: [] });
});

test("what one person has deleted for themselves, the next one on this device finds on an older page", async () => {
  const { app, id, idOf, openChat, bodies, signIn } = await withGroup(120);
  await openChat(id);
  await app.do.messageActions.deleteMessageForMe(id, [idOf(5)]);
  await app.do.session.signOut();
  await signIn(marina.id);
  await openChat(id);
  await app.do.paging.loadOlderMessages();
  expect(bodies()).toEqual(numbered(1, 120));
});

test("a reaction is unseen until it is claimed, and is then animated once", async () => {
  const { app, server, id, openChat, entry } = await withGroup(0);
  const notices = () => app.slice(reactionNotices).get();
  const own = server.post(pavel.id, id, "Готово");
  await openChat(id);
  await server.request(marina.id, `POST /v1/conversations/${id}/messages/${own.id}/reactions`, { emoji: "👍" });
  await until(() => notices().unseenReactions[id]);
  const ids = notices().unseenReactions[id]?.map((notice) => notice.id) ?? [];

  await Promise.all([app.do.reading.claimReactionNotifications(ids), app.do.reading.claimReactionNotifications(ids)]);
  expect(server.requests("POST /v1/conversations/:id/reaction-notifications/seen")).toHaveLength(1);
  expect([notices().unseenReactions[id], entry()?.unseen_reaction_count]).toEqual([undefined, 0]);
  expect(notices().reactionAnimations[id]).toMatchObject([{ emoji: "👍" }]);
  app.do.reading.acknowledgeReactionAnimations(ids);
  expect(notices().reactionAnimations[id]).toBeUndefined();
});

test("attachment and channel events, and the repair of an imported message, reach a chat that is only cached", async () => {
  const { app, server, id, idOf, openChat } = await withGroup(2);
  const cached = () => app.resource(threadCache).get(id)?.messages;
  const publish = (type: string, payload: object) => server.publish(pavel.id, { type, conversation_id: id, payload });
  const [first, second] = [idOf(1), idOf(2)];
  const video = { id: "video", kind: "video", filename: "clip_thumb.jpg" } as Attachment;
  await openChat(id);
  await openChat(DIRECT);
  app.do.messages.patchMessage(first, id, { attachments: [video], imported_from_provider: "telegram" });

  const place = { message_id: first, attachment_id: video.id };
  publish("attachment.preview.updated", { ...place, preview: { status: "ready" } });
  publish("attachment.playback.updated", { ...place, status: "ready", playback_url: "/clip" });
  for (const count of [7, 3]) publish("channel.views.updated", { view_counts: { [first]: count } });
  publish("channel.history.updated", { message_ids: [second] });
  const attachment = { preview: { status: "ready" }, playback_status: "ready", playback_url: "/clip" };
  await expect.poll(cached).toMatchObject([{ view_count: 7, attachments: [attachment] }]);

  // The local server imports nothing, so its answer is marked on the way.
  const plainFetch = fetch;
  vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
    const text = await (await plainFetch(address, init)).text();
    return new Response(text.replaceAll('"sender_id"', '"imported_from_provider":"telegram","sender_id"'));
  });
  await repairImportedCachedMessages(app, new AbortController().signal);
  expect(cached()).toMatchObject([{ attachments: [] }]);
});

test("an imported message is looked up once, however often the socket opens, unless the answer was lost", async () => {
  const { app, server, id, idOf, openChat } = await withGroup(1);
  await openChat(id);
  const attachments = [{ id: "video", kind: "video", filename: "clip_thumb.jpg" } as Attachment];
  app.do.messages.patchMessage(idOf(1), id, { attachments, imported_from_provider: "telegram" });
  const before = server.requests(HISTORY).length;
  server.faults.drop(HISTORY, { times: 1 });
  for (let socket = 1; socket <= 3; socket++) await repairImportedCachedMessages(app, new AbortController().signal);
  expect(server.requests(HISTORY)).toHaveLength(before + 2);
});
