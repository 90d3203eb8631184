import { expect, test } from "vitest";
import type { Call, CallParticipantState } from "../../records/call.ts";
import { isCallEngaged, isOutgoingRingbackState } from "./callEngagementRules.ts";

test.each<[string, Partial<Call>, CallParticipantState, CallParticipantState, boolean, boolean]>([
  ["placed here", {}, "joined", "ringing", true, true],
  ["placed on another device", { initiated_by_current_device: false }, "joined", "ringing", true, false],
  ["just answered", {}, "joined", "joined", true, false],
  ["going on elsewhere", { status: "active", current_device_state: "can_join" }, "joined", "joined", true, false],
  ["left", { status: "active", current_device_state: "left" }, "left", "joined", false, false],
  ["ended", { status: "ended" }, "joined", "ringing", false, false],
])("a call %s", (_, fields, own, peer, engaged, ringback) => {
  const call: Call = {
    id: "call",
    kind: "audio",
    status: "ringing",
    created_by: "anna",
    initiated_by_current_device: true,
    current_device_state: "joined",
    participants: [
      { user_id: "anna", state: own },
      { user_id: "boris", state: peer },
    ],
    ...fields,
  };
  expect([isCallEngaged(call, "anna"), isOutgoingRingbackState(call, "anna", "dm")]).toEqual([engaged, ringback]);
});
