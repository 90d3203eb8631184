// The client's real endpoint operations against the local server, without a browser between them.
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { parseServerDiscovery } from "../../client/core/discovery/serverDiscovery.ts";
import { apiListCalls } from "../../client/core/endpoints/calls.ts";
import { apiListConferences } from "../../client/core/endpoints/conferences.ts";
import { apiListFolders } from "../../client/core/endpoints/folders.ts";
import { apiListSpaceFolders } from "../../client/core/endpoints/spaceFolders.ts";
import { apiListSpaceMembers, apiListSpaces } from "../../client/core/endpoints/spaces.ts";
import * as contacts from "../../client/core/endpoints/contacts.ts";
import {
  apiClearConversationHistory,
  apiListConversationMembers,
  apiListPublicChannels,
  apiMuteConversation,
  apiPinChat,
} from "../../client/core/endpoints/conversations.ts";
import * as conversations from "../../client/core/endpoints/conversations.ts";
import { apiUpdateDeviceAppearance } from "../../client/core/endpoints/devices.ts";
import { apiGetServerDiscovery } from "../../client/core/endpoints/discovery.ts";
import { apiForwardMessages } from "../../client/core/endpoints/forwarding.ts";
import * as groups from "../../client/core/endpoints/groups.ts";
import {
  apiDeleteMessageForAll,
  apiHideMessages,
  apiListMessageReaders,
  apiPinMessage,
  apiToggleReaction,
} from "../../client/core/endpoints/messages.ts";
import * as messages from "../../client/core/endpoints/messages.ts";
import { apiAcceptPolicies, apiGetCurrentPolicies } from "../../client/core/endpoints/policies.ts";
import { apiGetOwnProfile } from "../../client/core/endpoints/profile.ts";
import { apiLogout, apiRefreshTokens, apiRegisterDevice } from "../../client/core/endpoints/signIn.ts";
import * as profile from "../../client/core/endpoints/profile.ts";
import * as readState from "../../client/core/endpoints/readState.ts";
import { apiSearchMessages, apiSearchSpaceMembers, apiSearchUsers } from "../../client/core/endpoints/search.ts";
import * as signIn from "../../client/core/endpoints/signIn.ts";
import { apiGetGroup } from "../../client/core/endpoints/groups.ts";
import { apiListContacts, apiListInvites } from "../../client/core/endpoints/contacts.ts";
import * as statuses from "../../client/core/endpoints/statuses.ts";
import { absoluteApiUrl } from "../../client/core/media/mediaUrl.ts";
import { isEarlierReadPosition } from "../../client/core/reading/readPosition.ts";
import { configureAuthRuntime } from "../../client/core/requests/authRuntime.ts";
import { isSameSession } from "../../client/core/tokens/accessToken.ts";
import { CHATS, PEOPLE, SAMPLE_CODE } from "../../platform/messenger/sample/facts.ts";
import { startMessengerServer } from "../../platform/messenger/server.ts";

/**
 * The direct chat of pavel and marina, used by several tests. Since each test gets its own server,
 * messages left here do not reach the next test.
 */
const CHAT = CHATS.pavelMarina.id;
const PNG = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

let server: Awaited<ReturnType<typeof startMessengerServer>>;
let pavel: string;
let marina: string;

// The endpoint functions take no address, so the stubbed global has to point them at this server
// before a test calls one. The sessions are minted directly, which spares all tests but the first
// the sign-in by code.
beforeEach(async () => {
  server = await startMessengerServer({ answers: false });
  vi.stubGlobal("velmoDesktop", { apiBaseUrl: `${server.origin}/api` });
  pavel = server.mintSession(PEOPLE.pavel.id).accessToken;
  marina = server.mintSession(PEOPLE.marina.id).accessToken;
});

afterEach(async () => {
  // The renewal test installs callbacks that outlive it in the client's module. Without this
  // reset, later tests would renew tokens through a session of a server that has been closed.
  configureAuthRuntime(null);
  vi.unstubAllGlobals();
  await server.close();
});

/**
 * Finds one chat as the owner of the token sees it in a freshly requested list. The result is
 * undefined if the chat is not listed, and the toMatchObject checks on it then fail.
 */
async function listed(token: string, conversationId: string) {
  const list = await conversations.apiListConversations(token, { includeThreads: true, fresh: true });
  return list.conversations?.find(({ id }) => id === conversationId);
}

test("a newcomer signs in, accepts the terms, fills in the profile and signs out", async () => {
  const phone = "+79995550101";
  expect(parseServerDiscovery(server.origin, await apiGetServerDiscovery()).methods).toContain("phone_otp");
  await expect(signIn.apiRequestAuthenticatorLogin(phone, undefined, { loginOnly: true })).rejects.toMatchObject({
    code: "authenticator_not_enabled",
  });
  const { request_id: requestId } = await signIn.apiRequestPhoneOtp(phone);
  // Asking again straight after the first code is too early: the refusal must carry the number of
  // seconds to wait.
  await expect(signIn.apiResendOtp(requestId)).rejects.toMatchObject({
    status: 429,
    retryAfterSeconds: expect.any(Number),
  });
  // One device id serves both the check of the code and the registration, so that the two refer to
  // the same device.
  const device = { deviceId: crypto.randomUUID(), platform: "web" };
  // A wrong code must not use up the request: the same requestId succeeds with the right code just
  // below.
  await expect(signIn.apiVerifyOtp({ requestId, code: "000000", ...device })).rejects.toThrow(
    "Неверный код подтверждения.",
  );
  const { access_token: token, refresh_token } = await signIn.apiVerifyOtp({ requestId, code: SAMPLE_CODE, ...device });
  await apiRegisterDevice(token, device);

  // The token is already valid here, but the chats stay closed until the current terms are
  // accepted. The version is read from the server, so the test does not depend on a fixed number.
  await expect(conversations.apiListConversations(token)).rejects.toMatchObject({ code: "terms_acceptance_required" });
  const { terms_version: termsVersion } = await apiGetCurrentPolicies(token);
  await apiAcceptPolicies(token, { termsVersion, clientPlatform: "web", appVersion: "web" });
  await profile.apiUpdateOwnProfile(token, { firstName: "Нина", lastName: "Белова", hideThreadsFromChatLists: true });
  await profile.apiUploadProfilePhoto(token, new File([PNG], "me.png"));
  await apiUpdateDeviceAppearance(token, { appearance: "dark", light_theme: "mint" });
  expect(await apiGetOwnProfile(token)).toMatchObject({
    user: { display_name: "Нина Белова", avatar_url: expect.stringContaining("/photo") },
    current_device: { appearance: "dark" },
    hide_threads_from_chat_lists: true,
  });

  await apiLogout(refresh_token);
  // Signing out has to end the session on the server too, so its refresh token can no longer buy a
  // new access token.
  await expect(apiRefreshTokens(refresh_token)).rejects.toMatchObject({ status: 401 });
});

test("writes that meet an expired token arrive once each, after one renewal", async () => {
  const session = server.mintSession(PEOPLE.pavel.id);
  // A copy is needed because the renewal overwrites session.accessToken. The writes must start
  // with the old token, and the last check compares the old session with the new token.
  const before = { ...session };
  configureAuthRuntime({
    getAccessToken: () => session.accessToken,
    // The assignment does two things: it stores the new token for later getAccessToken calls and
    // returns it to the request that is waiting.
    refreshAccessToken: async () => (session.accessToken = (await apiRefreshTokens(session.refreshToken)).access_token),
  });
  server.expireTokens();
  // Both writes set out together with the expired token, so both need a renewal at the same
  // moment; one carries a file and the other does not.
  await Promise.all([
    messages.apiSendMessage(before.accessToken, CHAT, { body: "Дошло" }),
    messages.apiSendMessage(before.accessToken, CHAT, { body: "Дошло", files: [new File([PNG], "a.png")] }),
  ]);
  // Two messages mean that each write was repeated after its refusal and stored once. The single
  // refresh request means that they shared one renewal.
  expect(server.messages(CHAT).filter(({ body }) => body === "Дошло")).toHaveLength(2);
  expect(server.requests("POST /v1/auth/refresh")).toHaveLength(1);
  expect(isSameSession(before, session.accessToken)).toBe(true);
});

test("a message is sent once, read, reacted to, edited, pinned, found and deleted", async () => {
  const mentions = [{ user_id: PEOPLE.marina.id, start: 0, end: 7, label: "Марина" }];
  const draft = { body: "@Марина, смета", mentions, clientRequestId: crypto.randomUUID() };
  // Only the answer is lost: the server stores the message, but the sender sees a failure. Sending
  // the same draft again repeats its clientRequestId, by which the server can tell that it is the
  // same message. The unread_count of 1 below shows that no second copy was made.
  server.faults.drop("POST /v1/conversations/:id/messages", { times: 1, lose: "answer" });
  await expect(messages.apiSendMessage(pavel, CHAT, draft)).rejects.toThrow("fetch failed");
  const { id } = await messages.apiSendMessage(pavel, CHAT, draft);
  const unread = await listed(marina, CHAT);
  expect(unread).toMatchObject({ last_message_id: id, unread_count: 1, has_unread_mentions: true });

  const read = await readState.apiMarkConversationRead(marina, CHAT, { lastVisibleMessageId: id });
  // Besides the count falling to 0, the read position must have moved forward from the one listed
  // before.
  expect([read.unread_count, isEarlierReadPosition(unread?.read_at, read.read_at)]).toEqual([0, true]);
  await readState.apiMarkMentionsRead(marina, CHAT, [id]);
  expect(await readState.apiMarkConversationUnread(marina, CHAT)).toMatchObject({ manually_unread: true });

  await apiToggleReaction(marina, CHAT, id, "👍");
  // The reaction of marina leaves a notice for pavel, who wrote the message. Its id comes with the
  // message list and is what marks it as seen; the answer names the notices claimed by this call.
  const notices = (await messages.apiListMessages(pavel, CHAT)).unseen_reactions?.map((notice) => notice.id) ?? [];
  const seen = await readState.apiMarkReactionNotificationsSeen(pavel, CHAT, notices);
  expect(seen.claimed_notifications).toMatchObject([{ message_id: id, emoji: "👍" }]);

  await messages.apiEditMessage(pavel, CHAT, id, { body: "@Марина, трубопровод & смета", mentions });
  expect((await apiPinMessage(pavel, CHAT, id)).pinned_messages).toContainEqual(
    expect.objectContaining({ message_id: id }),
  );
  // The ampersand is there on purpose: it has to pass through both the edit and the search
  // unchanged for the message to be found.
  const found = await apiSearchMessages(marina, "трубопровод & смета", { conversationId: CHAT });
  expect(found.results).toMatchObject([{ message_id: id }]);
  const forward = { source_conversation_id: CHAT, source_message_id: id, client_request_id: crypto.randomUUID() };
  expect(await apiForwardMessages(pavel, CHATS.saved.id, forward, () => true)).toMatchObject({
    forwarded_from_message_id: id,
  });
  // Comes last, because the steps above all need the message to exist.
  expect(await apiDeleteMessageForAll(pavel, CHAT, id)).toMatchObject({ deleted_for_all: true });
});

test("attachments can be fetched, and an edit keeps only those it names", async () => {
  const files = [
    new File([PNG], "схема.png", { type: "image/png" }),
    new File(["итого"], "смета.txt", { type: "text/plain" }),
  ];
  const { id, attachments = [] } = await messages.apiSendMessage(pavel, CHAT, { files });
  expect(attachments).toMatchObject([
    { kind: "image", filename: "схема.png" },
    { kind: "file", filename: "смета.txt" },
  ]);
  // Fetched with marina's token although pavel sent the file, so it shows that the other member
  // can open it. The bare fetch bypasses the client's own requests, hence the full address and the
  // header.
  const download = await fetch(absoluteApiUrl(attachments[1]?.url) ?? "", {
    headers: { Authorization: `Bearer ${marina}` },
  });
  expect(await download.text()).toBe("итого");

  // Leaves out the first attachment, the picture. An edit drops what it does not name, and the new
  // file follows the kept one: "смета.txt", then "акт.txt".
  const keepAttachmentIds = attachments.slice(1).map((attachment) => attachment.id);
  const edited = await messages.apiEditMessage(pavel, CHAT, id, {
    body: "",
    keepAttachmentIds,
    files: [new File(["x"], "акт.txt")],
  });
  expect(edited.attachments?.map(({ filename }) => filename)).toEqual(["смета.txt", "акт.txt"]);
});

test("history pages join without gaps, and a window opens around any message", async () => {
  const group = server.createGroup({ title: "Архив", memberIds: [PEOPLE.pavel.id, PEOPLE.marina.id], history: 12 });
  const ids: string[] = [];
  let cursor;
  do {
    const page = await messages.apiListMessages(pavel, group.id, 5, cursor);
    // Pages run from the newest to the oldest, but each is in order inside, so an older page goes
    // in front of those already collected. Twelve messages would come as 5, 5 and 2.
    ids.unshift(...page.messages.map(({ id }) => id));
    const { before_id: beforeId, before_created_at: beforeCreatedAt } = page.next_cursor ?? {};
    // Without a next cursor this becomes undefined, which ends the loop; otherwise the next page
    // starts before the given message.
    cursor = beforeId ? { beforeId, beforeCreatedAt } : undefined;
  } while (cursor);
  // Comparing the whole order catches a message skipped or repeated where two pages meet.
  expect(ids).toEqual(server.messages(group.id).map(({ id }) => id));

  const around = await messages.apiListMessages(pavel, group.id, 3, undefined, { aroundMessageId: ids[4] });
  // A window of 3 around ids[4] holds one neighbour on each side: indexes 3, 4 and 5, as the end
  // of slice is not included.
  expect(around.messages.map(({ id }) => id)).toEqual(ids.slice(3, 6));
  // Hides all but the first message from pavel, so one remains; clearing the history then takes
  // that one away as well.
  await apiHideMessages(pavel, group.id, ids.slice(1));
  expect((await messages.apiListMessages(pavel, group.id)).messages).toHaveLength(1);
  await apiClearConversationHistory(pavel, group.id);
  expect((await messages.apiListMessages(pavel, group.id)).messages).toEqual([]);
});

test("a group is made, managed, read, muted and pinned", async () => {
  const { id } = await groups.apiCreateGroup(pavel, { title: "Смета", memberIds: [PEOPLE.marina.id] });
  await groups.apiUpdateGroup(pavel, id, { title: "Смета и сроки" });
  await groups.apiAddGroupMembers(pavel, id, [PEOPLE.anna.id, PEOPLE.ilya.id]);
  await groups.apiSetGroupMemberRole(pavel, id, PEOPLE.marina.id, "admin");
  // Done as marina, so it also proves that the admin role given on the line above took effect.
  await groups.apiRemoveGroupMember(marina, id, PEOPLE.ilya.id);
  // Pavel, who made the group, with marina, anna and ilya makes four, and the removal of ilya
  // leaves three.
  expect((await apiGetGroup(marina, id)).members).toHaveLength(3);
  const page = await apiListConversationMembers(pavel, id, { query: PEOPLE.anna.name });
  expect(page.members).toMatchObject([{ user_id: PEOPLE.anna.id }]);

  const sent = await messages.apiSendMessage(pavel, id, { body: "Начинаем" });
  // No message is named here, yet the one just sent must count as read.
  await readState.apiMarkConversationRead(marina, id);
  // The sender is not a recipient, so three members give a count of 2. Anna has read nothing and
  // is missing from the readers.
  expect(await apiListMessageReaders(pavel, id, sent.id)).toMatchObject({
    readers: [{ user_id: PEOPLE.marina.id }],
    recipient_count: 2,
  });

  await apiMuteConversation(marina, id, true);
  await apiPinChat(marina, { conversation_id: id, scope_type: "all", pin_kind: "personal" });
  // Read as marina, because muting and a personal pin belong to the member who set them, while the
  // title and the role were set by pavel.
  expect(await listed(marina, id)).toMatchObject({
    title: "Смета и сроки",
    role: "admin",
    muted: true,
    pin_state: [{ scope_type: "all" }],
  });
});

test("people are found, named, written to, and show their status", async () => {
  const onlyMarina = { results: [{ user_id: PEOPLE.marina.id }] };
  expect(await apiSearchUsers(pavel, PEOPLE.marina.name)).toMatchObject(onlyMarina);
  expect(await apiSearchSpaceMembers(pavel, PEOPLE.marina.name)).toMatchObject(onlyMarina);
  // A chat with marina already exists, so opening one must give back its id and not make a second
  // chat.
  expect(await conversations.apiOpenDirectChat(pavel, PEOPLE.marina.id)).toMatchObject({ id: CHAT });
  expect(await conversations.apiEnsureSavedMessages(pavel)).toMatchObject({ id: CHATS.saved.id });
  // The two parts are joined with a space into the display name that pavel's contact list shows.
  await contacts.apiRenameContact(pavel, PEOPLE.marina.id, { firstName: "Маша", lastName: "Дизайн" });
  expect((await apiListContacts(pavel)).contacts).toContainEqual(
    expect.objectContaining({ display_name: "Маша Дизайн" }),
  );

  await statuses.apiSetOwnStatus(marina, { kind: "away", message: "На обеде", timeZone: "Europe/Moscow" });
  expect((await statuses.apiGetUserStatuses(pavel, [PEOPLE.marina.id])).statuses).toMatchObject([{ kind: "away" }]);
  // Clearing does not leave the status empty: the answer holds the kind "available".
  expect((await statuses.apiClearOwnStatus(marina)).status?.kind).toBe("available");
});

test("the lists that a client reads at its start have the expected shape", async () => {
  // The first space in the list supplies the id for the two space requests below.
  const spaceId = (await apiListSpaces(pavel)).spaces?.[0]?.id ?? "";
  // Matches an array of any length, so these checks hold for empty lists too: they cover the shape
  // of the answers and not their contents.
  const list = expect.any(Array);
  expect(await apiListSpaceMembers(pavel, spaceId)).toMatchObject({ space: { id: spaceId }, members: list });
  expect(await apiListSpaceFolders(pavel, spaceId)).toMatchObject({ folders: list });
  expect(await apiListFolders(pavel)).toMatchObject({ folders: list });
  expect(await apiListCalls(pavel)).toMatchObject({ calls: list });
  expect(await apiListConferences(pavel)).toMatchObject({ conferences: list });
  expect(await apiListPublicChannels(pavel)).toMatchObject({ channels: list });
  expect(await apiListInvites(pavel)).toMatchObject({ remaining_invites: expect.any(Number) });
});
