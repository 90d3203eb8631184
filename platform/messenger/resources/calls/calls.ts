import type { CallConfig } from "../../../../client/records/call.ts";
import { areBlocked } from "../../accounts/blocks.ts";
import { displayName, userById } from "../../accounts/users.ts";
import { peerOf, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { serviceCallee } from "../serviceRequests/serviceCallee.ts";
import { isServiceChat } from "../serviceRequests/storedService.ts";
import { requirePhoneLine } from "../telephony/phoneChats.ts";
import { inviteToCall, joinCall, leaveCall, placeCall, stopRinging } from "./callCourse.ts";
import { announceCall } from "./callNews.ts";
import { callRecord, historyEntry, joinToken } from "./callRecord.ts";
import {
  type Endpoint,
  isLive,
  joinedEndpoint,
  liveCalls,
  MAX_PARTICIPANTS,
  type Participant,
  type StoredCall,
  storedCalls,
  takesPart,
} from "./storedCall.ts";

const HISTORY_LENGTH = 100;

export function calls(messenger: Messenger): void {
  const { organisation, settings, media } = messenger;

  /** To an outsider a call does not exist. */
  function partIn({ param, user }: SignedRequest): { call: StoredCall; participant: Participant } {
    const call = storedCalls(messenger).get(param("id"));
    const participant = call?.participants.get(user.id);
    if (!call || !participant) throw new Refusal(404, "call_not_found", "Звонок не найден.");
    return { call, participant };
  }

  /** A route that does something to a call, and answers with what has become of it. */
  function action(pattern: string, act: (request: SignedRequest, call: StoredCall, own: Participant) => void): void {
    messenger.route(pattern, (request) => {
      const { call, participant } = partIn(request);
      act(request, call, participant);
      return { call: callRecord(messenger, call, request) };
    });
  }

  messenger.route("GET /v1/calls/config", async (): Promise<{ config: CallConfig }> => ({
    config: { livekit_url: await media.url(), ice_servers: [], reliability: settings.callReliability },
  }));

  messenger.route("GET /v1/calls", ({ user }) => {
    const own = [...storedCalls(messenger).values()].filter(({ participants }) => participants.has(user.id));
    const latest = own.slice(-HISTORY_LENGTH).reverse();
    return { calls: latest.map((call) => historyEntry(call, user)) };
  });

  messenger.route("GET /v1/calls/:id", (request) => ({ call: callRecord(messenger, partIn(request).call, request) }));

  messenger.route("POST /v1/calls", (request) => {
    const { user, body } = request;
    const kind = body.text("kind");
    if (kind !== "audio" && kind !== "video") throw new Refusal(400, "invalid_call_kind", "Такого вида звонка нет.");
    const seat = seatIn(organisation, body.text("conversation_id"), user.id);
    const { id: conversationId, callsEnabled } = seat.conversation;
    const callee = isServiceChat(seat.conversation)
      ? serviceCallee(messenger, seat.conversation, user)
      : peerOf(seat)?.user;
    if (!callee) throw new Refusal(400, "invalid_conversation", "Позвонить можно только из личного чата.");
    if (!callsEnabled) throw new Refusal(403, "calls_disabled", "Звонки в этом чате выключены.");
    requireReachable(user, callee);
    requirePhoneLine(messenger, seat.conversation, user);

    // A second press, or two people who call each other at the same moment.
    const shared = liveCalls(messenger).find((call) => takesPart(call, user.id) && takesPart(call, callee.id));
    if (shared) joinCall(messenger, shared, request, kind === "video");
    const call = shared ?? placeCall(messenger, request, { conversationId, kind, callee });
    return { call: callRecord(messenger, call, request) };
  });

  action("POST /v1/calls/:id/answer", (request, call, own) => {
    requireLive(call);
    if (own.state === "declined" || own.state === "missed" || isOutdated(request, own)) {
      throw new Refusal(409, "invitation_expired", "Приглашение уже не действует. Попросите позвать вас снова.");
    }
    joinCall(messenger, call, request, request.body.flag("video_enabled"));
  });

  // A refusal that comes too late changes nothing: above all, it does not end a call answered on another device.
  action("POST /v1/calls/:id/decline", (request, call, own) => {
    if (own.state === "ringing" && !isOutdated(request, own)) stopRinging(messenger, call, own, "declined");
  });

  action("POST /v1/calls/:id/leave", (request, call, own) => {
    requireLive(call);
    const endpoint = joinedEndpoint(call, request);
    if (endpoint) leaveCall(messenger, call, endpoint);
    else if (own.state === "ringing") stopRinging(messenger, call, own, "declined");
  });

  action("POST /v1/calls/:id/participants", (request, call) => {
    ownEndpoint(call, request);
    const named = [...new Set(request.body.texts("user_ids"))].map((id) => userById(organisation, id));
    if (named.length === 0) throw new Refusal(400, "invalid_request", "Выберите, кого пригласить.");
    const invited = named.filter(({ id }) => !takesPart(call, id));
    for (const user of invited) requireReachable(request.user, user);
    if (new Set([...call.participants.keys(), ...invited.map(({ id }) => id)]).size > MAX_PARTICIPANTS) {
      const message = `В звонке может быть не больше ${MAX_PARTICIPANTS} человек. Выберите меньше участников.`;
      throw new Refusal(409, "call_full", message);
    }
    inviteToCall(messenger, call, invited);
  });

  action("PUT /v1/calls/:id/participant", (request, call) => {
    const { body } = request;
    const endpoint = ownEndpoint(call, request);
    if (body.has("microphone_muted")) endpoint.microphoneMuted = body.flag("microphone_muted");
    if (body.has("video_enabled")) endpoint.videoEnabled = body.flag("video_enabled");
    else if (body.has("camera_muted")) endpoint.videoEnabled = !body.flag("camera_muted");
    announceCall(messenger, call, () => "call.participant.updated");
  });

  messenger.route("POST /v1/calls/:id/mini-subscription", (request) => {
    const { call } = partIn(request);
    return { join_token: joinToken(messenger, call, ownEndpoint(call, request), true) };
  });
}

function requireLive(call: StoredCall): void {
  if (!isLive(call)) throw new Refusal(400, "invalid_call", "Звонок уже завершён.");
}

function ownEndpoint(call: StoredCall, request: SignedRequest): Endpoint {
  requireLive(call);
  const endpoint = joinedEndpoint(call, request);
  if (!endpoint) throw new Refusal(403, "not_in_call", "Сначала присоединитесь к звонку на этом устройстве.");
  return endpoint;
}

/** The words do not give away whether it is a block. */
function requireReachable(caller: User, callee: User): void {
  if (callee.isVirtual || callee.suspended || areBlocked(caller, callee)) {
    throw new Refusal(403, "user_unreachable", `${displayName(callee)} не может принять звонок.`);
  }
}

/** Whether the request speaks of an invitation before the one that rings now. */
function isOutdated({ body }: SignedRequest, { state, generation }: Participant): boolean {
  return state === "ringing" && (body.number("invitation_generation") || generation) !== generation;
}
