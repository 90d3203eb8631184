import { expect, test, vi } from "vitest";
import { callSigns } from "../../calls/state/callState.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { speak } from "../../look/status/speak.ts";
import type { Call } from "../../records/call.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { callAlerts } from "./callAlerts.ts";

vi.mock(import("../../look/status/speak.ts"), () => ({ speak: vi.fn() }));

const call: Call = {
  id: "call",
  kind: "video",
  status: "ringing",
  created_by: "anna",
  participants: [{ user_id: "anna", display_name: "Анна", state: "joined" }],
};

test.each([
  ["once while the page is in front", false, [["Входящий звонок: Анна · видео"]]],
  ["by its notification alone while it is not", true, []],
])("who calls is said %s", (_, isBackground, said) => {
  vi.mocked(speak).mockClear();
  const app = createAppRuntime([{ effects: callAlerts.effects }]);
  app.slice(layout).set({ isBackground });
  app.slice(callSigns).set({ incomingCall: call });
  app.start();
  app.hurryEffects();
  app.slice(callSigns).set({ incomingCall: { ...call } });
  app.hurryEffects();
  expect(vi.mocked(speak).mock.calls).toEqual(said);
  app.stop();
});
