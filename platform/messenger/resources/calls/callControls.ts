/*
 * Lets code act in calls for users who have no page open. Nearly everything goes through the same
 * routes that clients use, by way of the given request function, so the routes' rules apply here
 * too. The call meant is looked up anew at each action and its id put into the route. Sharing a
 * screen is the exception: it changes the stored endpoint directly and announces the call itself.
 */
import type { Call, CallKind } from "../../../../client/records/call.ts";
import type { JsonRecord } from "../../../../client/records/json.ts";
import { userById } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import { announceCall } from "./callNews.ts";
import { callRecord } from "./callRecord.ts";
import { joinedEndpoints, liveCalls, type StoredCall, takesPart } from "./storedCall.ts";

/**
 * Calls of people who have no page. In the media room they show clips, and send back the voice that they hear.
 * All but `start` concern the newest call that the user is in or is being rung for.
 */
export interface CallControls {
  start(userId: string, calleeId: string, kind?: CallKind): Promise<Call>;
  current(userId: string): Call | undefined;
  /** With video in a video call, unless said otherwise. */
  answer(userId: string, options?: { video?: boolean }): Promise<Call>;
  decline(userId: string): Promise<Call>;
  leave(userId: string): Promise<Call>;
  invite(userId: string, invitedIds: string[]): Promise<Call>;
  setMedia(userId: string, change: { microphoneMuted?: boolean; videoEnabled?: boolean }): Promise<Call>;
  shareScreen(userId: string, isShared: boolean): Promise<Call>;
}

type Request = <Answer>(userId: string, route: string, body?: JsonRecord) => Promise<Answer>;

export function createCallControls(messenger: Messenger, request: Request, deviceId: string): CallControls {
  // `findLast` makes the later of two calls win, so "newest" rests on the order in which liveCalls
  // lists them.
  const findCall = (userId: string) => liveCalls(messenger).findLast((call) => takesPart(call, userId));
  const recordFor = (userId: string, call: StoredCall) =>
    callRecord(messenger, call, { user: userById(messenger.organisation, userId), deviceId });

  function callOf(userId: string): StoredCall {
    const call = findCall(userId);
    if (!call) throw new Error(`${userId} is in no call, and nobody rings them`);
    return call;
  }

  async function act(userId: string, route: string, body?: JsonRecord): Promise<Call> {
    // The callback runs only where the route contains ":id". That is why `start` can use this
    // function while the user is in no call yet; the other routes throw in callOf.
    const filled = route.replace(":id", () => callOf(userId).id);
    return (await request<{ call: Call }>(userId, filled, body)).call;
  }

  return {
    async start(userId, calleeId, kind = "audio") {
      // Comes first so that the direct chat exists by the time its id is read from the user on the
      // next line.
      await request(userId, "POST /v1/conversations/dm", { peer_user_id: calleeId });
      const conversation_id = userById(messenger.organisation, userId).directChatIds.get(calleeId);
      return act(userId, "POST /v1/calls", { conversation_id, kind });
    },
    current(userId) {
      // Unlike the actions, this gives undefined when there is no call, and does not throw.
      const call = findCall(userId);
      return call && recordFor(userId, call);
    },
    // The default is worked out only if `video` is left out, so a given value needs no lookup
    // here. If there is no call, the promise is rejected either way.
    answer: async (userId, { video = callOf(userId).kind === "video" } = {}) =>
      act(userId, "POST /v1/calls/:id/answer", { video_enabled: video }),
    decline: (userId) => act(userId, "POST /v1/calls/:id/decline"),
    leave: (userId) => act(userId, "POST /v1/calls/:id/leave"),
    invite: (userId, invitedIds) => act(userId, "POST /v1/calls/:id/participants", { user_ids: invitedIds }),
    setMedia: (userId, { microphoneMuted, videoEnabled }) =>
      act(userId, "PUT /v1/calls/:id/participant", { microphone_muted: microphoneMuted, video_enabled: videoEnabled }),
    async shareScreen(userId, isShared) {
      const call = callOf(userId);
      // The user may be in the call from a page as well; only an endpoint with `played`, which
      // joining without a session creates, can show a played screen.
      const played = joinedEndpoints(call).find(({ user, played }) => user.id === userId && played)?.played;
      if (!played) throw new Error(`${userId} is not in the call without a page`);
      played.sharesScreen = isShared;
      announceCall(messenger, call, () => "call.participant.updated");
      return recordFor(userId, call);
    },
  };
}
