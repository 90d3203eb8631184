import { expect, test } from "vitest";
import { attendanceSnapshot, UNKNOWN_ATTENDANCE } from "../../calls/state/conferences/attendanceRules.ts";
import type { RosterParticipant } from "../../records/conferenceSession.ts";
import { conferenceParticipantMicState } from "./microphoneRules.ts";
import { mergeRosterPages, ringAction, rosterSections, rosterStatusLabel } from "./rosterRules.ts";

function person(user_id: string, fields: Partial<RosterParticipant> = {}): RosterParticipant {
  return { user_id, status: "absent", invitation_generation: 0, revision: 0, ...fields };
}

const idsOf = (people: readonly RosterParticipant[]) => people.map(({ user_id }) => user_id).join();

test("who is really there corrects the server's list", () => {
  const roster = {
    participants: [person("anna", { status: "connected" }), person("olga", { status: "ringing" }), person("ilya")],
  };
  const endpoints = ["anna", "denis"].map((user_id) => {
    return { user_id, device_id: "1", state: "joined" as const, display_name: user_id };
  });
  const known = rosterSections(roster, attendanceSnapshot(["olga", "denis"], "current"), endpoints);
  expect([known.connected, known.ringing, known.away].map(idsOf)).toEqual(["olga,denis", "", "anna,ilya"]);
  expect(known.connected[1]?.display_name).toBe("denis");
  expect(known.away.map((each) => rosterStatusLabel(each, "current"))).toEqual([
    "Покинул звонок",
    "Ещё не присоединился",
  ]);
  const unknown = rosterSections(roster, UNKNOWN_ATTENDANCE, []);
  expect([unknown.connected, unknown.ringing, unknown.away].map(idsOf)).toEqual(["anna", "olga", "ilya"]);
  expect(unknown.connected.map((each) => rosterStatusLabel(each, "unknown"))).toContain("Присутствие уточняется");
});

test("a person on two pages is listed once, as the later one has them", () => {
  const pages = [
    { participants: [person("anna"), person("olga")], next_offset: 2, can_add: true },
    { participants: [person("anna", { status: "ringing" })] },
  ];
  const merged = mergeRosterPages(pages);
  expect(merged).toMatchObject({ can_add: true, next_offset: undefined });
  expect(merged.participants?.map(({ user_id, status }) => `${user_id} ${status}`)).toEqual([
    "anna ringing",
    "olga absent",
  ]);
});

const LATER = "2026-05-18T08:00:12.000Z";

test.each<[string, Partial<RosterParticipant>, Partial<ReturnType<typeof ringAction>>]>([
  ["never called", { can_ring: true }, { label: "Позвонить", isAllowed: true, waitsUntil: undefined }],
  [
    "called before, and too soon",
    {
      status: "unanswered",
      invitation_generation: 1,
      retry_at: LATER,
      disabled_reason: "Повторный вызов будет доступен позже",
    },
    { label: "Позвонить снова", isAllowed: false, waitsUntil: Date.parse(LATER), note: "" },
  ],
  [
    "ringing, and not ours to stop",
    { status: "ringing", invitation_generation: 1, disabled_reason: "Уже вызывается" },
    { stops: false, isAllowed: false, note: "Уже вызывается" },
  ],
  [
    "ringing",
    { status: "ringing", invitation_generation: 2, can_cancel: true, deadline: LATER },
    { label: "Прекратить вызов", stops: true, isAllowed: true, waitsUntil: Date.parse(LATER) },
  ],
])("what one can do for somebody %s", (_case, fields, expected) => {
  expect(ringAction(person("anna", fields))).toMatchObject(expected);
});

test("a microphone shows as the room hears it, and none for somebody who is not there", () => {
  const device = { user_id: "anna", device_id: "1", state: "joined" as const, microphone_muted: true };
  const conference = {
    id: "1",
    status: "ongoing" as const,
    endpoints: [device, { ...device, microphone_muted: false }],
  };
  const stateOf = (muted: Record<string, boolean>, present: string[]) =>
    conferenceParticipantMicState(conference, "anna", attendanceSnapshot(present, "current"), muted).label;
  expect(stateOf({}, ["anna"])).toBe("Микрофон включён");
  expect(stateOf({ anna: true }, ["anna"])).toBe("Микрофон выключен");
  expect(stateOf({ anna: false }, [])).toBe("Не в звонке");
});
