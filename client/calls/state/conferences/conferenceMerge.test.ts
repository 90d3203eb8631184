import { expect, test } from "vitest";
import type { CallEndpoint } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import { activeCallSubtitle, recordingStatus } from "../callTexts.ts";
import { conferenceToCallRecord } from "./conferenceCallRecord.ts";
import { mergeConferenceRecord } from "./conferenceMerge.ts";

const here = (fields: Partial<CallEndpoint> = {}): CallEndpoint => ({
  user_id: "me",
  device_id: "pc",
  state: "joined",
  joined_at: "2026-05-18T10:05:00Z",
  is_current_device: true,
  ...fields,
});
const meeting = (fields: Partial<Conference> = {}): Conference => ({
  id: "c",
  status: "ongoing",
  active_session_id: "first",
  started_at: "2026-05-18T10:00:00Z",
  ...fields,
});
const JOINED = meeting({ join_token: "key", current_user_join_state: "approved", endpoints: [here()] });
const others = [here({ user_id: "anna", is_current_device: undefined })];

test.each<[string, Partial<Conference>, string]>([
  ["is silent about this device", {}, "key"],
  ["lists only others", { endpoints: others }, "key"],
  [
    "tells late of an earlier leaving",
    { endpoints: [here({ state: "left", left_at: "2026-05-18T10:04:00Z" })] },
    "key",
  ],
  ["tells of the leaving", { endpoints: [here({ state: "left", left_at: "2026-05-18T10:09:00Z" })] }, ""],
  ["takes the key away", { join_token: "" }, ""],
  ["refuses the user", { current_user_join_state: "rejected" }, ""],
  ["brings another session", { active_session_id: "second", started_at: "2026-05-18T11:00:00Z" }, ""],
  ["comes late from a session before", { active_session_id: "zero", started_at: "2026-05-18T09:00:00Z" }, "key"],
  ["ends the meeting", { status: "finished", finished_at: "2026-05-18T10:30:00Z" }, ""],
])("a snapshot that %s leaves the key «%s»", (_, fields, key) => {
  const merged = mergeConferenceRecord(JOINED, meeting(fields));
  const isIn = merged.endpoints?.some((one) => one.is_current_device && one.state === "joined") ?? false;
  expect([merged.join_token, isIn]).toEqual([key, key !== ""]);
});

test("late news of an earlier session hides no recording", () => {
  const recorded = meeting({ recording_status: "recording" });
  const late = meeting({ active_session_id: "zero", started_at: "2026-05-18T09:00:00Z", recording_status: "ready" });
  expect(recordingStatus(mergeConferenceRecord(recorded, late))).toBe("recording");
  expect(recordingStatus(meeting({ recording_status: "", recording: { id: "r", status: "recording" } }))).toBe(
    "recording",
  );
});

test("a meeting that was made small still says that it is recorded", () => {
  const recorded = conferenceToCallRecord(meeting({ recording_status: "recording" }));
  expect(activeCallSubtitle(recorded, Date.now())).toMatch(/^Запись · /);
});

test("an older invitation does not replace a newer one of the same session", () => {
  const invited = (state: string, generation: number, revision = 0) =>
    meeting({
      current_user_invitation_state: state,
      current_user_invitation_generation: generation,
      current_user_invitation_revision: revision,
    });
  const after = (held: Conference, next: Conference) => mergeConferenceRecord(held, next).current_user_invitation_state;
  expect(after(invited("ringing", 2), invited("declined", 1))).toBe("ringing");
  expect(after(invited("declined", 1, 2), invited("ringing", 1, 1))).toBe("declined");
  expect(after(invited("dismissed", 1, 1), invited("ringing", 1, 1))).toBe("dismissed");
  expect(after(invited("declined", 1), invited("ringing", 2))).toBe("ringing");
});
