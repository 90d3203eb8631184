import { randomUUID } from "node:crypto";
import type { JsonRecord } from "../../client/records/json.ts";
import type { Message } from "../../client/records/message.ts";
import type { AuthSession } from "../../client/records/session.ts";
import type { MediaControls } from "../media/mediaControls.ts";
import { endSession, sessionsOf, signIn } from "./accounts/sessions.ts";
import { userById } from "./accounts/users.ts";
import { audience, tellConversation } from "./chats/announcements.ts";
import { addConversation, seatIn } from "./chats/membership.ts";
import { messageRecord } from "./chats/messageRecord.ts";
import { mentionsIn, postMessage } from "./chats/posting.ts";
import type { Api, RecordedRequest } from "./http/api.ts";
import { dispatch } from "./http/dispatch.ts";
import type { Fault, FaultControls } from "./http/faults.ts";
import { RequestBody } from "./http/requestBody.ts";
import { routeMatcher } from "./http/routePattern.ts";
import type { Messenger, MessengerSettings } from "./messenger.ts";
import type { StoredMessage } from "./organisation.ts";
import type { ServerEvent } from "./realtime/hub.ts";
import type { SocketGate } from "./realtime/socketGate.ts";
import { type CallControls, createCallControls } from "./resources/calls/callControls.ts";
import { suspendSpace } from "./resources/spaces/administration.ts";
import { fillHistory } from "./sample/generated.ts";

interface NewGroup {
  title: string;
  /** The first owns the group. */
  memberIds: string[];
  /** So many messages, "Сообщение 1" and on, written by the members in turn. */
  history?: number;
  /** How many of the last ones the owner has not read. */
  unread?: number;
}

/** What tests, benchmarks and screenshots can do to a running server. */
export interface MessengerControls {
  settings: MessengerSettings;
  faults: FaultControls;
  sockets: {
    cut(userId?: string): void;
    refuse(): void;
    accept(): void;
    count(userId: string): number;
  };
  /** Every request and socket fails as without a network; the client's own files are still served. */
  goOffline(): void;
  goOnline(): void;
  requests(route?: string): RecordedRequest[];

  /** A signed-in session in the form in which the client stores it. */
  mintSession(userId: string): AuthSession;
  /** Access tokens issued so far are refused; refreshing still works. */
  expireTokens(userId?: string): void;
  revokeSessions(userId: string): void;
  /** The user's corporate sessions are refused until they are confirmed at the identity provider again. */
  expireCorporateSessions(userId: string): void;
  /** A new edition of the terms, which everyone has to accept. */
  publishTerms(): void;

  /** Those in `mentionIds` have to be named in the text as "@Имя". */
  post(
    userId: string,
    conversationId: string,
    body: string,
    extras?: { replyToId?: string; mentionIds?: string[] },
  ): Message;
  createGroup(group: NewGroup): { id: string; title: string };
  /** As an unpaid bill would. */
  suspendSpace(spaceId: string): void;
  messages(conversationId: string): readonly StoredMessage[];
  /** Any endpoint as any user, past faults and the record: `request(id, "PUT /v1/conversations/saved")`. */
  request<Answer = JsonRecord>(userId: string, route: string, body?: JsonRecord): Promise<Answer>;
  publish(userId: string, event: ServerEvent): void;

  calls: CallControls;
  /** Of the embedded media server: they do nothing to an external one. */
  media: MediaControls;
}

const DEVICE_ID = "controls";

export function createControls(messenger: Messenger, api: Api, gate: SocketGate, origin: string): MessengerControls {
  const { organisation, realtime } = messenger;
  const usersOf = (ids: string[]) => ids.map((id) => userById(organisation, id));
  let outage: Fault | undefined;

  async function request<Answer>(userId: string, route: string, body?: JsonRecord) {
    const [method = "", path = ""] = route.split(" ");
    const caller = { user: userById(organisation, userId), sessionId: "", deviceId: DEVICE_ID };
    const call = { method, address: new URL(path, origin), body: new RequestBody(body) };
    return JSON.parse(JSON.stringify((await dispatch(messenger, call, () => caller)) ?? {})) as Answer;
  }

  return {
    settings: messenger.settings,
    faults: api.faults,
    sockets: {
      cut: realtime.cut,
      refuse: () => void (gate.open = false),
      accept: () => void (gate.open = true),
      count: realtime.socketCount,
    },
    goOffline() {
      outage?.remove();
      outage = api.faults.drop("*");
      gate.open = false;
      realtime.cut();
      messenger.happenings.emit("networkLost");
    },
    goOnline() {
      outage?.remove();
      gate.open = true;
    },
    requests(route = "*") {
      const matches = routeMatcher(route);
      return api.recorded.filter(({ method, path }) => matches(method, path));
    },

    mintSession(userId) {
      const answer = signIn(messenger, userById(organisation, userId), { deviceId: randomUUID(), platform: "web" });
      return {
        corporateLogin: false,
        accessToken: answer.access_token,
        refreshToken: answer.refresh_token,
        user: answer.user,
        currentDevice: answer.current_device,
      };
    },
    expireTokens(userId) {
      for (const session of sessionsOf(messenger, userId)) session.expiredSerial = session.lastSerial;
    },
    revokeSessions(userId) {
      for (const session of sessionsOf(messenger, userId)) endSession(messenger, session);
    },
    expireCorporateSessions(userId) {
      for (const session of sessionsOf(messenger, userId)) if (session.identityId) session.lapsed = true;
      realtime.cut(userId);
    },
    publishTerms() {
      organisation.termsEdition += 1;
    },

    post(userId, conversationId, body, { replyToId, mentionIds = [] } = {}) {
      const seat = seatIn(organisation, conversationId, userId);
      const mentions = mentionsIn(body, usersOf(mentionIds));
      if (mentions.length < mentionIds.length) throw new Error(`"${body}" does not name everyone it should mention`);
      return messageRecord(organisation, seat, postMessage(messenger, seat, { body, replyToId, mentions }));
    },
    createGroup({ title, memberIds, history = 0, unread = 0 }) {
      const createdAt = Date.now() - (history + 1) * 60_000;
      const group = addConversation(organisation, { type: "group", title, createdAt }, usersOf(memberIds));
      fillHistory(organisation, group, { length: history, unread, bodyOf: (index) => `Сообщение ${index + 1}` });
      for (const seat of audience(messenger, group)) tellConversation(messenger, seat, "conversation.created");
      return { id: group.id, title };
    },
    suspendSpace: (spaceId) => suspendSpace(messenger, spaceId),
    messages: (conversationId) => [...(organisation.conversations.get(conversationId)?.messages ?? [])],
    request,
    calls: createCallControls(messenger, request, DEVICE_ID),
    media: messenger.media.controls,
    publish: realtime.publish,
  };
}
