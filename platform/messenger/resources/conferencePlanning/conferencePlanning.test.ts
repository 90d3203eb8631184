import { randomUUID } from "node:crypto";
import ICAL from "ical.js";
import { expect, onTestFinished, test, vi } from "vitest";
import { formatLocalDateTime, localStartCandidates } from "../../../../client/conferences/schedule/meetingTimeRules.ts";
import type { Conference } from "../../../../client/records/conference.ts";
import type { ConferenceInvitation, ConferenceRecurrence } from "../../../../client/records/conferencePlan.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import type { MessengerServer } from "../../server.ts";
import { caller, callerAs, listen, testServer } from "../../testClient.ts";
import { meetingsOf } from "./seriesTimes.ts";

const { pavel, marina, aliya, timur } = PEOPLE;
const ZONE = "Europe/Berlin";
const WEEK = 7 * 86_400_000;

interface Answer {
  conference: Conference;
  code?: string;
}

test.for([
  [
    "Europe/Berlin",
    "2027-03-15T09:30",
    { frequency: "weekly", interval: 2, weekdays: [1, 3] },
    "FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,WE;WKST=MO",
  ],
  ["America/New_York", "2027-10-28T23:45", { frequency: "daily", interval: 3 }, "FREQ=DAILY;INTERVAL=3"],
  ["Australia/Lord_Howe", "2027-04-01T01:45", { frequency: "workdays" }, "FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR"],
  [
    "Europe/Moscow",
    "2027-05-20T11:00",
    { frequency: "weekly", weekdays: [4, 7], until: "2027-06-20" },
    "FREQ=WEEKLY;BYDAY=TH,SU;UNTIL=20270620T235959",
  ],
] as [string, string, ConferenceRecurrence, string][])(
  "in %s the series falls on the days of a calendar's own rule, and on the instants of the client's",
  ([timeZone, first, recurrence, rule]) => {
    const series = { localStart: Date.parse(`${first}Z`), timeZone, fold: 0 as const, recurrence };
    const days = ICAL.Recur.fromString(rule).iterator(ICAL.Time.fromDateTimeString(`${first}:00`));
    const expected: string[] = [];
    for (let day = days.next(); day && expected.length < 40; day = days.next()) {
      expected.push(...localStartCandidates(day.toString().slice(0, 16), timeZone).slice(0, 1));
    }
    const meetings = meetingsOf(series).take(40).toArray();
    expect(meetings.map(({ startsAt }) => new Date(startsAt).toISOString())).toEqual(expected);
  },
);

/** Next Monday at ten there, and every Monday from then on. */
function weekly(change: object = {}) {
  const now = new Date();
  const monday = new Date(now.getTime() + (((8 - now.getUTCDay()) % 7) + 7) * 86_400_000).toISOString().slice(0, 10);
  const local_start = `${monday}T10:00`;
  return {
    title: "Планёрка; статусы, решения",
    description: "Первая строка\nи такая длинная вторая, что календарю придётся перенести её на следующую строку файла",
    space_id: BANK_SPACE_ID,
    planned_start_at: localStartCandidates(local_start, ZONE)[0] ?? "",
    planned_duration_minutes: 45,
    planning: {
      schedule_version: 1,
      recurrence: { frequency: "weekly", interval: 1, weekdays: [1], fold: 0 },
      auto_start: true,
      local_start,
      user_ids: [marina.id],
      emails: ["guest@veter.example", "nobody@post.invalid"],
      time_zone: ZONE,
      idempotency_key: randomUUID(),
      ...change,
    },
  };
}

async function invitationsOf(server: MessengerServer, id: string) {
  return callerAs(server, pavel)<{ invitations: ConferenceInvitation[] }>(`GET /v1/conferences/${id}/invitations`);
}

test("a repeated save makes one plan, its file holds every meeting, and a letter that came back can be sent again", async () => {
  const server = await testServer({ answerPace: 0 });
  const call = callerAs(server, pavel);
  const invited = await listen(server, server.mintSession(marina.id).accessToken);
  const request = weekly();
  const [{ conference }, again] = [
    await call<Answer>("POST /v1/conferences", request),
    await call<Answer>("POST /v1/conferences", request),
  ];
  expect(again.conference.id).toBe(conference.id);
  await invited.waitFor({ type: "conference.planned.invited" });

  const { content } = await call<{ content: string }>(`GET /v1/conferences/${conference.id}/calendar.ics?format=json`);
  expect(content.split("\r\n").every((line) => Buffer.byteLength(line) <= 75)).toBe(true);
  const events = new ICAL.Component(ICAL.parse(content))
    .getAllSubcomponents("vevent")
    .map((each) => new ICAL.Event(each));
  const first = events[0];
  expect([first?.summary, first?.description.startsWith(request.description)]).toEqual([request.title, true]);
  expect(events.length).toBeGreaterThan(50);
  for (const [week, { startDate, endDate }] of events.entries()) {
    const local = new Date(Date.parse(`${request.planning.local_start}Z`) + week * WEEK).toISOString().slice(0, 16);
    expect(formatLocalDateTime(startDate.toJSDate(), ZONE)).toBe(local);
    expect(endDate.toJSDate().getTime() - startDate.toJSDate().getTime()).toBe(45 * 60_000);
  }

  const deliveries = async () =>
    (await invitationsOf(server, conference.id)).invitations.map((each) => each.delivery_status);
  await expect.poll(deliveries).toEqual([undefined, "sent", "failed"]);
  const failed = (await invitationsOf(server, conference.id)).invitations[2];
  await call(`POST /v1/conferences/${conference.id}/invitations/${failed?.id}/resend`, { revision: 1 });
  await expect.poll(deliveries).toEqual([undefined, "sent", "failed"]);
});

test("changes name the revision that they start from, and one meeting is cancelled without the others", async () => {
  const server = await testServer({ answerPace: 0 });
  const call = callerAs(server, pavel);
  const invited = await listen(server, server.mintSession(aliya.id).accessToken);
  const request = weekly();
  const { conference } = await call<Answer>("POST /v1/conferences", request);
  const path = `/v1/conferences/${conference.id}`;
  const change = { ...request, planning: { ...request.planning, revision: 1, user_ids: [aliya.id, timur.id] } };
  const changed = await call<Answer>(`PATCH ${path}/plan`, change);
  // Its answer was lost, so it comes again; a colleague's change meanwhile would be a conflict.
  expect(await call<Answer>(`PATCH ${path}/plan`, change)).toMatchObject({ http: 200 });
  expect(await call<Answer>(`PATCH ${path}/plan`, { ...change, title: "Другая" })).toMatchObject({
    http: 409,
    code: "conference_plan_conflict",
  });
  expect(await callerAs(server, marina)<Answer>(`GET ${path}/calendar.ics`)).toMatchObject({ http: 404 });
  expect(await callerAs(server, aliya)<Answer>(`PATCH ${path}/plan`, change)).toMatchObject({ http: 403 });

  const moreGuests = { ...change.planning, revision: 2, user_ids: [aliya.id, timur.id, marina.id] };
  await call(`PATCH ${path}/plan`, { ...change, planning: moreGuests });
  const next = changed.conference.planning?.next_occurrence;
  const cancel = { revision: 3, schedule_version: 1, cancel_scope: "occurrence", occurrence_id: next?.id };
  for (const _ of ["once", "and again"]) {
    const { conference: shorter } = await call<Answer>(`POST ${path}/cancel`, { planning: cancel });
    expect(shorter.status).toBe("planned");
    const following = Date.parse(shorter.planning?.next_occurrence?.planned_start_at ?? "");
    expect(formatLocalDateTime(following, ZONE).slice(11)).toBe("10:00");
    expect(Math.round((following - Date.parse(next?.planned_start_at ?? "")) / WEEK)).toBe(1);
  }
  // To the invited, the series has not ended, and one guest more was no news.
  await invited.waitFor({ type: "conference.planned.updated" });
  const news = invited.frames.map(({ type }) => type).filter((type) => type.startsWith("conference.planned"));
  expect(news).toEqual(["conference.planned.invited", "conference.planned.updated"]);
  const all = { planning: { ...cancel, revision: 4, cancel_scope: "future", occurrence_id: undefined } };
  expect((await call<Answer>(`POST ${path}/cancel`, all)).conference.status).toBe("cancelled");
});

test("who is removed from a space is out of its meetings, and its owner takes over those that they organised", async () => {
  const server = await testServer({ answerPace: 0 });
  const invited = await listen(server, server.mintSession(timur.id).accessToken);
  const plan = weekly({ user_ids: [timur.id], emails: [] });
  const { conference } = await callerAs(server, marina)<Answer>("POST /v1/conferences", plan);
  expect(await invitationsOf(server, conference.id)).toMatchObject({ http: 200 });

  await callerAs(server, pavel)(`DELETE /v1/spaces/${BANK_SPACE_ID}/members/${timur.id}`);
  await invited.waitFor({ type: "conference.planned.cancelled" });
  expect(await callerAs(server, timur)(`GET /v1/conferences/${conference.id}`)).toMatchObject({ http: 404 });

  await callerAs(server, pavel)(`DELETE /v1/spaces/${BANK_SPACE_ID}/members/${marina.id}`);
  expect(await callerAs(server, marina)(`GET /v1/conferences/${conference.id}`)).toMatchObject({ http: 404 });
  const taken = await callerAs(server, pavel)<Answer>(`GET /v1/conferences/${conference.id}`);
  expect(taken.conference.created_by).toBe(pavel.id);
});

test("a meeting begins by itself, calls everybody and waits while it was to last; the next one comes a week later", async () => {
  const server = await testServer({ answerPace: 0 });
  const { conference } = await callerAs(server, pavel)<Answer>("POST /v1/conferences", weekly());
  const startsAt = Date.parse(conference.planned_start_at ?? "");
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(startsAt + 1000);
  const call = callerAs(server, pavel);
  // Whoever changes a plan makes the server look at the clock.
  await call("POST /v1/conferences", weekly({ user_ids: [] }));
  const read = async () => (await callerAs(server, marina)<Answer>(`GET /v1/conferences/${conference.id}`)).conference;
  expect(await read()).toMatchObject({ status: "ongoing", current_user_invitation_state: "ringing" });
  vi.setSystemTime(startsAt + 47 * 60_000);
  await expect.poll(async () => (await read()).status, { timeout: 5000 }).toBe("planned");
  const after = await read();
  expect([after.status, after.planned_start_at]).toEqual([
    "planned",
    after.planning?.next_occurrence?.planned_start_at,
  ]);
  expect(Math.round((Date.parse(after.planned_start_at ?? "") - startsAt) / WEEK)).toBe(1);
  const { occurrence_history } = await callerAs(server, pavel)("GET /v1/conferences");
  expect(occurrence_history).toContainEqual(
    expect.objectContaining({ conference_id: conference.id, status: "not_held" }),
  );
});

test("late news of a meeting that begins at once does not put its organiser out again", async () => {
  const server = await testServer();
  const { accessToken } = server.mintSession(pavel.id);
  const own = await listen(server, accessToken);
  const planning = { start_immediately: true, time_zone: ZONE, idempotency_key: randomUUID() };
  const request = { title: "Летучка", space_id: BANK_SPACE_ID, planning };
  const { conference } = await caller(server, accessToken)<Answer>("POST /v1/conferences", request);
  expect(conference.join_token).toBeTruthy();
  await own.waitFor({ type: "conference.created" });
  // An empty key means that the device is no longer in.
  expect(own.frames.filter(({ payload }) => payload.join_token === "")).toEqual([]);
});
