import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CallEndpoint } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import type { ConferenceAttendance } from "../../../records/conferenceSession.ts";
import { attendanceLabel, attendancePhrase, type AttendanceSnapshot, IN_CALL } from "./attendanceRules.ts";
import { ConferenceAttendanceStore } from "./ConferenceAttendanceStore.ts";

const device = (identity: string): CallEndpoint => {
  const [user_id = "", device_id = ""] = identity.split(":");
  return { user_id, device_id, livekit_identity: identity, state: "joined" };
};
const IDENTITIES = ["me:pc", "me:phone", "anna:pc", "gone:pc:desktop-mini", "velmo-room:1"];
const endpoints = IDENTITIES.map(device);
const meeting: Conference = { id: "c", status: "ongoing", active_session_id: "s", endpoints };

function withStore() {
  let shown: AttendanceSnapshot | undefined;
  const store = new ConferenceAttendanceStore((_, attendance) => (shown = attendance));
  const read = vi.fn(async (): Promise<ConferenceAttendance> => ({
    session_id: "s",
    connected_user_ids: ["me", "anna", "boris"],
    freshness: "current",
    observed_at: "2026-05-18T10:00:00Z",
  }));
  return {
    store,
    read,
    label: () => shown && attendanceLabel(shown),
    phrase: () => shown && attendancePhrase(shown, IN_CALL),
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("people are counted, not devices, by whoever knows best, and a doubt is told", async () => {
  const { store, read, label, phrase } = withStore();
  store.seed({ ...meeting, endpoints: undefined });
  expect(label()).toBe("— · уточняется");
  store.seed(meeting);
  expect(label()).toBe("2 · не подтверждено");
  const stop = store.watch("s", read, true);
  await vi.advanceTimersByTimeAsync(0);
  expect(label()).toBe("3");

  store.media("s", true, endpoints, ["me:pc", "me:phone"]);
  expect(label()).toBe("1");
  await vi.advanceTimersByTimeAsync(10_000);
  expect(read).toHaveBeenCalledTimes(1);

  store.media("s", false);
  expect([label(), phrase()]).toEqual(["3 · обновляется", "3 в звонке · обновляется"]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(label()).toBe("3");
  stop();
  store.seed({ ...meeting, status: "finished" });
  expect(label()).toBe("0");
});

test("news during a reading cause one more, three seconds later; a failure keeps what was known", async () => {
  const { store, read, label } = withStore();
  store.seed(meeting);
  store.watch("s", read, false);
  await vi.advanceTimersByTimeAsync(5000);
  const slow = Promise.withResolvers<ConferenceAttendance>();
  read.mockReturnValueOnce(slow.promise);
  store.invalidate("s");
  await vi.advanceTimersByTimeAsync(0);
  store.invalidate("s");
  store.invalidate("s");
  slow.resolve({ session_id: "s", connected_user_ids: ["me"], freshness: "current", observed_at: "now" });
  await vi.advanceTimersByTimeAsync(0);
  expect(label()).toBe("1 · обновляется");
  await vi.advanceTimersByTimeAsync(2999);
  expect(read).toHaveBeenCalledTimes(2);
  read.mockRejectedValueOnce(new Error("Offline"));
  await vi.advanceTimersByTimeAsync(10_000);
  expect([label(), read.mock.calls.length]).toEqual(["1 · обновляется", 3]);
});
