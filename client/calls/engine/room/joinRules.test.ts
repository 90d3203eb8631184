import { expect, onTestFinished, test, vi } from "vitest";
import type { Call, CallEndpoint } from "../../../records/call.ts";
import { normalizeMediaServerUrl, shouldOfferJoinOnThisDevice } from "./joinRules.ts";
import {
  readSeparateWindowDismissals,
  rememberSeparateWindowDismissal,
  wasSeparateWindowPromptDismissed,
} from "./separateWindowPrompt.ts";

const on = (device_id: string, user_id = "me"): CallEndpoint => ({ user_id, device_id, state: "joined" });

test.each<[string, Partial<Call>, boolean, boolean]>([
  ["the server invites it", { current_device_state: "can_join" }, false, true],
  ["the call is over", { current_device_state: "can_join", status: "missed" }, false, false],
  ["the user is in on the phone", { endpoints: [on("phone"), { ...on("laptop"), state: "left" }] }, false, true],
  ["the user is in on both", { endpoints: [on("phone"), on("laptop")] }, false, false],
  ["it is joining already", { endpoints: [on("phone")] }, true, false],
  ["only others are in", { endpoints: [on("phone", "anna")] }, false, false],
])("the offer to join on this device when %s", (_, fields, joined, offered) => {
  const call: Call = { id: "1", kind: "audio", status: "active", created_by: "anna", participants: [], ...fields };
  expect(shouldOfferJoinOnThisDevice({ call, currentUserId: "me", currentDeviceId: "laptop", joined })).toBe(offered);
});

test.each([
  ["wss://localhost:7880", "http://192.168.0.5:5173", "ws://192.168.0.5:7880/"],
  ["ws://127.0.0.1:7880", "app://renderer", "ws://127.0.0.1:7880"],
  [" ws://media.example ", "https://velmo.example", "ws://media.example"],
  ["not an address", "https://velmo.example", "not an address"],
])("the media server %j, seen from %s, is %s", (address, page, used) => {
  expect(normalizeMediaServerUrl(address, new URL(page))).toBe(used);
});

test("a declined separate window is remembered for a day, for the 50 newest calls", () => {
  let stored = "[broken";
  vi.stubGlobal("localStorage", { getItem: () => stored, setItem: (_: string, value: string) => (stored = value) });
  onTestFinished(() => void vi.unstubAllGlobals());
  const day = 86_400_000;
  const dismissed = (key: string, now: number) =>
    wasSeparateWindowPromptDismissed(readSeparateWindowDismissals(), key, now);

  for (let call = 0; call <= 50; call++) rememberSeparateWindowDismissal(`call-${call}`, call);
  expect([dismissed("call-0", 50), dismissed("call-1", 50)]).toEqual([false, true]);
  expect([49, 50 + day - 1, 50 + day].map((now) => dismissed("call-50", now))).toEqual([false, true, false]);

  rememberSeparateWindowDismissal("tomorrow", 49 + day);
  expect(Object.keys(JSON.parse(stored))).toEqual(["tomorrow", "call-50"]);
});
