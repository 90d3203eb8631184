import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Message } from "../../records/message.ts";
import { importedPreviewGuard } from "../importedPreviews/ImportedMediaPreviewGuard.ts";
import { withFileEditMeta } from "../media/editHistory.ts";
import { beginRecovery, stubServer } from "../testing/stubServer.ts";
import { apiGetSecurePreviewDocument, apiGetSecurePreviewImage } from "./attachments.ts";
import { apiLeaveCall } from "./calls.ts";
import { apiGetChatImport } from "./chatImports.ts";
import { apiJoinConference, apiLeaveConference } from "./conferences.ts";
import { apiPauseEventRun } from "./eventRuns.ts";
import { apiForwardMessages } from "./forwarding.ts";
import { apiRunGroupAction } from "./groups.ts";
import { apiGetImageEditResult } from "./imageEdits.ts";
import { apiEditMessage, apiListMessages, apiSendMessage } from "./messages.ts";
import { apiListModerationReports } from "./moderation.ts";
import { apiUploadRingtone, apiUploadWorkspaceBackground } from "./personalMedia.ts";
import { apiListPollVoters } from "./polls.ts";
import { apiUploadProfilePhoto, apiUploadVideoBackground } from "./profile.ts";
import { apiMarkConversationRead, apiMarkConversationUnread } from "./readState.ts";
import { apiRoomAdminAction } from "./rooms.ts";
import { apiSearchMessages } from "./search.ts";
import { apiGetServiceQueueAnalytics } from "./serviceQueues.ts";
import { apiRequestAuthenticatorLogin, apiRequestPhoneOtp } from "./signIn.ts";

vi.mock("../media/mediaImage.ts", () => ({ renderMediaFile: async () => new File([], "rendered") }));

let server: ReturnType<typeof stubServer>;

beforeEach(() => {
  server = stubServer();
});

const outcomeOf = (operation: Promise<unknown>) => operation.catch((error: unknown) => error);

async function sentBy(operation: Promise<unknown>) {
  const { url, init, answer } = await server.next();
  answer({});
  await operation;
  return { line: `${init.method} ${url}`, body: init.body };
}

test("what a server leaves out of its figures is zero", async () => {
  const importing = apiGetChatImport("t", "i");
  (await server.next()).answer({ counts: { imported_messages: 8 } });
  expect((await importing).counts).toMatchObject({ imported_messages: 8, restored_messages: 0, duplicate_messages: 0 });

  const counting = apiGetServiceQueueAnalytics("t", "s", "today");
  (await server.next()).answer({ live: { open_conversations: 2 }, queues: [{ queue_title: "Карты" }] });
  expect(await counting).toMatchObject({
    live: { open_conversations: 2, unassigned_conversations: 0 },
    period_metrics: { new_requests: 0, resolved_requests: 0 },
    queues: [{ queue_title: "Карты", open_conversations: 0 }],
    sla_health: { ok: 0, breached: 0 },
  });
});

test.each<[string, string | undefined, () => Promise<unknown>]>([
  ["POST /v1/event-runs/a%2Fb%3A:pause", undefined, () => apiPauseEventRun("t", "a/b:")],
  [
    "GET /v1/search/messages?q=a+%26b&limit=20",
    undefined,
    () => apiSearchMessages("t", "a &b", { conversationId: " " }),
  ],
  [
    "GET /v1/moderation/reports?target_is_ai=false",
    undefined,
    () => apiListModerationReports("t", { status: "", targetIsAI: false }),
  ],
  [
    "GET /v1/conversations/c/messages/m/poll/voters?option_id=&cursor=",
    undefined,
    () => apiListPollVoters("t", "c", "m"),
  ],
  ["POST /v1/conversations/c/unread", undefined, () => apiMarkConversationUnread("t", "c")],
  [
    "POST /v1/conversations/c/group-actions",
    '{"action":"leave","expected_owner_user_id":""}',
    () => apiRunGroupAction("t", "c", "leave", "", ""),
  ],
  ["POST /v1/spaces/s/rooms", "{}", () => apiRoomAdminAction("t", "s", "", "create")],
  ["DELETE /v1/spaces/s/rooms/r", "{}", () => apiRoomAdminAction("t", "s", "r", "delete")],
  ["POST /v1/spaces/s/rooms/r/enroll", "{}", () => apiRoomAdminAction("t", "s", "r", "enroll")],
  [
    "POST /v1/conversations/c/messages",
    '{"body":"","gif_preview_url":"","gif_mime_type":"","gif_width":0,"gif_height":0}',
    () => apiSendMessage("t", "c", { files: [] }),
  ],
])("empty and odd values travel as the server expects: %s", async (line, body, call) => {
  expect(await sentBy(call())).toEqual({ line, body });
});

test("a picture or a sound has time to pass a slow line", async () => {
  // There the host is told how long the page waits.
  vi.stubGlobal("location", { protocol: "app:", hostname: "renderer" });
  const file = new File([], "a.png", { type: "image/png" });
  const uploads = [apiUploadProfilePhoto, apiUploadVideoBackground, apiUploadWorkspaceBackground, apiUploadRingtone];
  for (const upload of uploads) {
    const sending = upload("t", file);
    const { headers, answer } = await server.next();
    answer({});
    await sending;
    expect(Number(headers.get("X-Velmo-Bridge-Timeout-Ms")), upload.name).toBeGreaterThan(60_000);
  }
});

test("files go as their edits say, and the form names them by position", async () => {
  const file = (name: string) => new File([], name);
  const files = [
    withFileEditMeta(file("cropped"), { replacesAttachmentId: "old" }),
    withFileEditMeta(file("document"), { original: file("original"), asFile: true }),
    withFileEditMeta(file("ready"), { original: file("unready"), prepared: true }),
    file("plain"),
  ];
  const { body } = await sentBy(
    apiEditMessage("t", "c", "m", { body: "", mentions: [], keepAttachmentIds: ["a", "b"], files }),
  );
  expect(
    [...(body as FormData)].map(([name, value]) => `${name}=${value instanceof File ? value.name : value}`),
  ).toEqual([
    "body=",
    "keep_attachment_ids[]=a",
    "keep_attachment_ids[]=b",
    'attachment_replacements={"old":0}',
    'attachment_metadata=[{"index":1,"as_file":true}]',
    ...["rendered", "original", "ready", "plain"].map((name) => `attachments=${name}`),
  ]);
});

test("a history page is read again, past the caches, when a rewrite was heard of on the way", async () => {
  const page = apiListMessages("t", "imported");
  const first = await server.next();
  const attachments = [{ id: "video", kind: "video", thumbnail_url: "/v1/attachments/preview" }];
  importedPreviewGuard.observe({
    id: "m",
    conversation_id: "imported",
    imported_from_provider: "telegram",
    attachments,
  } as Message);
  first.answer({ oldest_unread_message_id: "stale" });
  (await server.next()).answer({ oldest_unread_message_id: "fresh" });
  expect(await page).toEqual({ oldest_unread_message_id: "fresh", messages: [] });
  expect(server.requests.map(({ headers }) => headers.get("Cache-Control"))).toEqual([null, "no-cache"]);
});

describe("refused before any request", () => {
  afterEach(() => expect(server.requests).toEqual([]));

  test.each(["local-7", "stream:1", ""])("the read anchor %j", async (lastVisibleMessageId) => {
    await expect(apiMarkConversationRead("t", "c", { lastVisibleMessageId })).rejects.toMatchObject({
      code: "invalid_read_message_id",
    });
  });

  test("a way to sign in that the selected server has switched off", async () => {
    const active = { ssoPolicy: "required", methods: ["phone_otp", "authenticator"] };
    vi.stubGlobal("velmoDesktop", { getServers: async () => ({ active }) });
    await expect(apiRequestPhoneOtp("+7")).rejects.toMatchObject({ status: 403, code: "auth_method_disabled" });
    await expect(apiRequestAuthenticatorLogin("+7")).rejects.toMatchObject({ code: "authenticator_not_enabled" });
  });

  test.each([
    "/v1/attachments/a/preview/1",
    "/v1/attachments/a?x=/preview/&revision=1",
    "/v1/attachments/a/preview/../../../auth/devices?revision=1",
    "/v1/attachments/a/preview/%2E%2e/x?revision=1",
    "/v1/attachments/a/preview/.\t./x?revision=1",
    "/v1/attachments/a/preview/..\\x?revision=1",
  ])("the preview endpoint %j", async (endpoint) => {
    await expect(apiGetSecurePreviewDocument("t", endpoint)).rejects.toThrow("Invalid secure preview endpoint");
    await expect(apiGetSecurePreviewImage("t", endpoint)).rejects.toThrow("Invalid secure preview endpoint");
  });
});

describe("pictures that bypass the request core", () => {
  const preview = () => apiGetSecurePreviewImage("t", "/v1/attachments/a/preview/1.png?revision=1");
  const result = () => apiGetImageEditResult("t", "c", "job");

  test.each([
    [preview, "Image/PNG; x=1", "png", { size: 3 }],
    [preview, "image/png", "", { message: "Secure preview image exceeds client limits" }],
    [preview, "image/svg+xml", "svg", { message: "Secure preview returned an unexpected image type" }],
    [result, "image/jpeg", "jpg", { name: "ai-job.jpg", type: "image/jpeg" }],
    [result, "text/html", "html", { message: "Не удалось открыть результат модели." }],
  ])("%o of type %s with the body %j", async (read, type, body, expected) => {
    const outcome = outcomeOf(read());
    (await server.next()).answer(body, { headers: { "Content-Type": type } });
    expect(await outcome).toMatchObject(expected);
  });

  test.each([preview, result])("%o is discarded when a recovery begins", async (read) => {
    const outcome = outcomeOf(read());
    (await server.next()).answer("png", { headers: { "Content-Type": "image/png" } });
    beginRecovery();
    expect(await outcome).toMatchObject({ message: "Подтвердите корпоративный вход, чтобы продолжить." });
  });
});

describe("forwarding", () => {
  const FORWARD = { source_conversation_id: "c", source_message_id: "m", client_request_id: "r" };

  test.each([
    [{}, 404, undefined],
    [{ server_side_forwarding: true, version: 2 }, 200, "Сервер вернул неподдерживаемые параметры пересылки"],
    [{}, 503, "Request failed with status 503"],
  ])("with the capabilities %j (%i) sends nothing", async (body, status, message) => {
    const outcome = apiForwardMessages("t", "target", FORWARD, () => true).catch((error: Error) => error.message);
    (await server.next()).answer(body, { status });
    expect(await outcome).toBe(message);
  });

  test.each([true, false])("a risky message goes only with consent: %s", async (consent) => {
    const outcome = outcomeOf(apiForwardMessages("t", "target", FORWARD, () => consent));
    (await server.next()).answer({ server_side_forwarding: true, version: 1 });
    (await server.next()).answer({ code: "forward_confirmation_required" }, { status: 428 });
    if (consent) (await server.next()).answer({ id: "copy" });
    expect(await outcome).toMatchObject(consent ? { id: "copy" } : { name: "ForwardCancelledError" });
    const acknowledged = server.requests.slice(1).map(({ init }) => JSON.parse(String(init.body)).warning_acknowledged);
    expect(acknowledged).toEqual(consent ? [false, true] : [false]);
  });
});

test.each([
  [{ call: { id: "call", status: "ended" } }, 200, { call: { status: "ended" } }],
  [{ call: { id: "call", status: "active" } }, 200, { code: "invalid_call" }],
  [{ code: "overloaded" }, 503, { code: "invalid_call" }],
])("leaving a call that the server calls invalid, and then reports as %j", async (body, status, expected) => {
  const outcome = outcomeOf(apiLeaveCall("t", "call"));
  (await server.next()).answer({ code: "invalid_call" }, { status: 400 });
  (await server.next()).answer(body, { status });
  expect(await outcome).toMatchObject(expected);
});

test("a conference is joined only after the leave before it has settled", async () => {
  const outcomes = Promise.allSettled([apiLeaveConference("t", "c"), apiJoinConference("t", "c")]);
  const leave = await server.next();
  expect(server.requests).toHaveLength(1);
  leave.fail(new Error("offline"));
  expect(await sentBy(outcomes)).toEqual({
    line: "POST /v1/conferences/c/join",
    body: '{"video_enabled":false,"microphone_muted":false}',
  });
});
