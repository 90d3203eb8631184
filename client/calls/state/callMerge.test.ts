import { expect, test } from "vitest";
import type { Call, CallParticipant, CallParticipantState } from "../../records/call.ts";
import { CallInvitationTracker } from "./CallInvitationTracker.ts";
import { applyLocalCallMedia, mergeCall } from "./callMerge.ts";
import { activeCallSubtitle } from "./callTexts.ts";
import { callMarksByConversation, findRingingCalls } from "./ringingRules.ts";

const me = (fields: Partial<CallParticipant> = {}): CallParticipant => ({ user_id: "me", state: "joined", ...fields });

function call(fields: Partial<Call> = {}): Call {
  return { id: "c", kind: "audio", status: "active", created_by: "her", participants: [me()], ...fields };
}

test.each<[string, Partial<Call>, string, Call["current_device_state"]]>([
  ["is silent about this device", {}, "held", "joined"],
  ["lags behind the answer", { join_token: "", current_device_state: "ringing" }, "held", "joined"],
  ["brings a new token", { join_token: "new", current_device_state: "joined" }, "new", "joined"],
  ["says joined without a token", { join_token: "", current_device_state: "joined" }, "", "joined"],
  ["says that the device has left", { current_device_state: "left" }, "", "left"],
  ["ends the call", { status: "ended", join_token: "" }, "", undefined],
])("a snapshot that %s", (_, snapshot, join_token, current_device_state) => {
  const stored = call({ join_token: "held", current_device_state: "joined" });
  expect(mergeCall(stored, call(snapshot))).toMatchObject({ join_token, current_device_state });
});

test("people, devices, photos and the room that a snapshot leaves out are kept", () => {
  const stored = call({
    room_name: "room",
    participants: [me({ avatar_url: "/photo" }), me({ user_id: "her" })],
    endpoints: [{ user_id: "me", device_id: "laptop", state: "joined" }],
  });
  expect(
    mergeCall(stored, call({ room_name: "", participants: [me({ avatar_url: "", state: "left" })] })),
  ).toMatchObject({
    room_name: "room",
    participants: [{ avatar_url: "/photo", state: "left" }, { user_id: "her" }],
    endpoints: [{ device_id: "laptop" }],
  });
});

test("this device's choices stand above the server's, but never undo its leaving", () => {
  const chosen = (snapshot: Call) =>
    applyLocalCallMedia(snapshot, { joined: true, videoEnabled: false }, "me", "laptop");
  expect(chosen(call({ current_device_state: "can_join", participants: [me({ video_enabled: true })] }))).toMatchObject(
    {
      current_device_state: "joined",
      participants: [{ video_enabled: false, camera_muted: true }],
    },
  );
  expect(chosen(call({ current_device_state: "left" })).current_device_state).toBe("left");
  const own = { user_id: "me", device_id: "laptop" };
  const endpointIn = (state: CallParticipantState) => chosen(call({ endpoints: [{ ...own, state }] })).endpoints?.[0];
  expect([endpointIn("ringing")?.state, endpointIn("left")?.state]).toEqual(["joined", "left"]);
});

test("a resolved invitation never rings again, and a newer one does", () => {
  const tracker = new CallInvitationTracker();
  const accepts = (invitation_generation: number, state: CallParticipant["state"]) =>
    tracker.acceptSnapshot(call({ participants: [me({ state, invitation_generation })] }), "me");
  const resolve = (invitation_generation: number) =>
    tracker.resolve({ call_id: "c", recipient_user_id: "me", invitation_generation, reason: "declined" });
  expect(resolve(2)).toBe(true);
  expect([accepts(1, "joined"), accepts(2, "ringing"), accepts(2, "joined")]).toEqual([false, false, true]);
  expect(accepts(3, "ringing")).toBe(true);
  expect(resolve(2)).toBe(false);
});

test("whoever calls rings, also beside a newer conversation; an own call rings only when bridged", () => {
  const ringing = call({
    status: "ringing",
    origin_conversation_id: "chat",
    current_device_state: "ringing",
    created_at: "2026-01-01",
    participants: [me({ state: "ringing" })],
  });
  const newer = { id: "other", created_at: "2026-01-02" };
  const talk = call({ ...newer, current_device_state: "joined" });
  const elsewhere = call({ ...newer, current_device_state: "can_join" });
  expect(findRingingCalls({ talk, elsewhere, ringing }, "me")).toEqual([ringing]);
  const own = { ...ringing, created_by: "me" };
  expect(findRingingCalls({ own }, "me")).toEqual([]);
  const bridged = { ...own, room_name: "velmo-inbound-1" };
  expect(findRingingCalls({ bridged }, "me")).toEqual([bridged]);
  expect(callMarksByConversation({ own }, "me")).toEqual({
    chat: { status: "ringing", incoming: false, kind: "audio" },
  });
});

test.each([
  [0, 42, "1 участник · 00:42"],
  [3, 3725, "3 участника · 01:02:05"],
  [21, -5, "21 участник · 00:00"],
])("%i devices after %i s read «%s», without the compact window", (count, seconds, subtitle) => {
  const identities = [...Array.from({ length: count }, String), "me:laptop:desktop-mini"];
  const endpoints = identities.map((livekit_identity) => ({
    ...me(),
    device_id: "",
    state: "joined" as const,
    livekit_identity,
  }));
  expect(activeCallSubtitle(call({ endpoints, answered_at: new Date(0).toISOString() }), seconds * 1000)).toBe(
    subtitle,
  );
});
