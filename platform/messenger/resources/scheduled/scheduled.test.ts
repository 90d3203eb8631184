/*
 * Checks the arithmetic of repeats on fixed dates, then the delivery queue across a restart of the
 * server. The second test closes one server, moves the clock and opens another on the same state
 * file.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ScheduledMessage } from "../../../../client/records/scheduledMessage.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { callerAs, testServer } from "../../testClient.ts";
import { nextRepeat } from "./nextRepeat.ts";

const { pavel, marina } = PEOPLE;
const CHAT = CHATS.pavelMarina.id;
const QUEUE = `/v1/conversations/${CHAT}/scheduled-messages`;
const HOUR = 3_600_000;

type Queue = { messages: ScheduledMessage[] };

// Daily keeps 09:00 across the change to summer time, so that step lasts 23 hours. The monthly
// pair counts from the 31st: February falls back to the 28th, yet March returns to the 31st.
test.for([
  ["hourly", "2027-01-01T10:15Z", "UTC", "2027-01-03T10:15Z", "2027-01-03T11:15Z"],
  ["daily", "2027-03-27T09:00+01:00", "Europe/Berlin", "2027-03-27T09:00+01:00", "2027-03-28T09:00+02:00"],
  ["weekly", "2027-10-25T09:00+02:00", "Europe/Berlin", "2027-11-01T08:30+01:00", "2027-11-01T09:00+01:00"],
  ["monthly", "2027-01-31T01:00+03:00", "Europe/Moscow", "2027-02-01T00:00Z", "2027-02-28T01:00+03:00"],
  ["monthly", "2027-01-31T01:00+03:00", "Europe/Moscow", "2027-03-01T00:00Z", "2027-03-31T01:00+03:00"],
] as const)("%s from %s in %s: after %s comes %s", ([frequency, first, timeZone, after, next]) => {
  expect(nextRepeat({ frequency, firstSendAt: Date.parse(first), timeZone }, Date.parse(after))).toBe(Date.parse(next));
});

test("what fell due while the server was down goes out once, and only its author sees the queue", async () => {
  const folder = mkdtempSync(join(tmpdir(), "velmo-scheduled-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const stateFile = join(folder, "state");
  const first = await testServer({ stateFile });
  const sendAt = Date.now() + HOUR;
  for (const frequency of ["once", "hourly"]) {
    await callerAs(first, pavel)(`POST ${QUEUE}`, { body: frequency, frequency, send_at: new Date(sendAt) });
  }
  const [queued] = (await callerAs(first, pavel)<Queue>(`GET ${QUEUE}`)).messages;
  expect((await callerAs(first, marina)<Queue>(`GET ${QUEUE}`)).messages).toEqual([]);
  expect((await callerAs(first, marina)(`DELETE ${QUEUE}/${queued?.id}`)).http).toBe(404);
  // Taken before the server closes, so that the slice below holds only what the second one sent.
  const { length } = first.messages(CHAT);
  await first.close();

  // Without fake timers this moves only the date; the server's timers go on running in real time.
  vi.setSystemTime(sendAt + 5.5 * HOUR);
  onTestFinished(() => void vi.useRealTimers());
  const second = await testServer({ stateFile });
  await expect.poll(() => second.messages(CHAT).slice(length)).toMatchObject([{ body: "once" }, { body: "hourly" }]);
  const { messages } = await callerAs(second, pavel)<Queue>(`GET ${QUEUE}`);
  // The single send is gone. The hourly one skipped five missed repeats and goes on at the sixth
  // hour.
  expect(messages.map(({ next_send_at }) => Date.parse(next_send_at))).toEqual([sendAt + 6 * HOUR]);
});
