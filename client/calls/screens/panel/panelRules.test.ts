import { expect, test } from "vitest";
import type { Call } from "../../../records/call.ts";
import { type CallFlags, callFlags } from "./model/flagRules.ts";
import { followGalleryPlace, galleryPage, resolveShareStripPlacement } from "./stage/layoutRules.ts";
import { type RosterSources, stageRoster } from "./stage/rosterRules.ts";
import type { TileFacts } from "./tiles/tileRules.ts";
import { callWith, device, ME, media, person, roomOf } from "./testing/callSamples.ts";

const RINGS_HERE = { status: "ringing", current_device_state: "ringing", endpoints: [] } satisfies Partial<Call>;
const ON_PHONE = { current_device_state: "can_join", endpoints: [device("me:phone")] } satisfies Partial<Call>;

test.for<[string, Partial<Call>, Partial<CallFlags>]>([
  ["a colleague's ring", { ...RINGS_HERE, created_by: "anna" }, { incoming: true, inCall: true }],
  ["the user's own ring", RINGS_HERE, { incoming: false }],
  ["a telephone's ring", { ...RINGS_HERE, room_name: "velmo-inbound-1" }, { incoming: true }],
  ["a missed ring", { ...RINGS_HERE, created_by: "anna", status: "missed" }, { incoming: false, inCall: false }],
  ["a call on the phone", ON_PHONE, { otherDeviceCard: true, inCall: false }],
  ["a ring from the phone", { ...ON_PHONE, status: "ringing" }, { otherDeviceCard: false, joinHereOffered: true }],
  ["a conference on the phone", { ...ON_PHONE, max_participants: 100 }, { otherDeviceCard: false }],
])("%s, seen from a device that is not in the room", ([, fields, expected]) => {
  const call = callWith(["anna"], fields);
  expect(callFlags({ call, ...ME, isPhoneLayout: false }, roomOf(call, { joined: false }))).toMatchObject(expected);
});

test.for([
  ["joined", false],
  ["ringing", false],
  ["declined", true],
] as const)("with a fifth person who has %s, inviting is possible: %s", ([state, canInvite]) => {
  const call = callWith(["a", "b", "c"]);
  call.participants.push(person("d", state));
  expect(callFlags({ call, ...ME, isPhoneLayout: false }, roomOf(call)).canInvite).toBe(canInvite);
});

test.for([
  ["Нет доступа к микрофону. Разрешите доступ к микрофону в настройках сайта и попробуйте ещё раз.", false],
  ["Марина уже показывает экран. Дождитесь окончания показа, чтобы начать свой.", false],
  ["publishing rejected as engine not connected within timeout", true],
] as const)("after %j a new connection is offered: %s", ([mediaError, reconnectOffered]) => {
  const call = callWith(["anna"]);
  expect(callFlags({ call, ...ME, isPhoneLayout: false }, roomOf(call, { mediaError }))).toMatchObject({
    reconnectOffered,
  });
});

test.for<[string, Partial<Call>, Partial<RosterSources>, string[]]>([
  [
    "the user first, and nobody who left or only watches",
    {
      endpoints: [
        ...["anna:pc", "anna:pc:desktop-mini", "me:pc"].map((identity) => device(identity)),
        device("boris:pc", { state: "left" }),
      ],
    },
    { connectedParticipantIds: ["anna:pc", "anna:pc:desktop-mini"] },
    ["me:pc", "anna:pc"],
  ],
  [
    "everybody while the user's own connection is away",
    { endpoints: ["me:pc", "anna:pc"].map((identity) => device(identity)) },
    { connecting: true },
    ["me:pc", "anna:pc"],
  ],
  [
    "whoever is heard before the record knows them",
    { endpoints: [device("me:pc"), device("anna:pc", { state: "left" })] },
    { participantMedia: { "anna:pc": media({ hasAudio: true }), "boris:pc": media({ hasAudio: true }), bot: media() } },
    ["me:pc", "boris:pc"],
  ],
  [
    "nobody who has gone and whose device the record still has",
    { endpoints: ["me:pc", "anna:pc", "boris:pc"].map((identity) => device(identity)) },
    { participantMedia: { "anna:pc": media({ connectionState: "ended" }), "boris:pc": media() } },
    ["me:pc", "boris:pc"],
  ],
  [
    "whoever is called again in place of the device that they had been lost with",
    { participants: [person("me"), person("anna", "ringing")], endpoints: [device("me:pc"), device("anna:pc")] },
    { participantMedia: { "anna:pc": media({ connectionState: "ended" }) } },
    ["me:pc", "anna:"],
  ],
  [
    "whoever is being called",
    { status: "ringing", participants: [person("me"), person("anna", "ringing")], endpoints: [device("me:pc")] },
    {},
    ["me:pc", "anna:"],
  ],
  [
    "whoever has just answered, before they are in the media room",
    { endpoints: [device("me:pc"), device("anna:pc")] },
    { participantMedia: { "anna:pc": media({ connectionState: "idle" }) } },
    ["me:pc", "anna:pc"],
  ],
  [
    "nobody whom a conference only lists",
    { max_participants: 100, endpoints: [device("me:pc"), device("anna:pc")] },
    { participantMedia: { "anna:pc": media({ connectionState: "idle" }) } },
    ["me:pc"],
  ],
  [
    "whoever is added to a call that runs",
    { participants: [person("me"), person("anna", "ringing")], endpoints: [device("me:pc")] },
    {},
    ["me:pc", "anna:"],
  ],
  [
    "nobody who asks to be let into a conference",
    { max_participants: 100, participants: [person("me"), person("anna", "ringing")], endpoints: [device("me:pc")] },
    {},
    ["me:pc"],
  ],
  [
    "those who talk already, for someone who is asked in",
    { participants: [person("anna"), person("me", "ringing")], endpoints: [device("anna:pc")] },
    { incoming: true },
    ["me:pc", "anna:pc"],
  ],
])("the stage shows %s", ([, fields, sources, identities]) => {
  const own = { currentUserId: "me", ownIdentity: "me:pc", showsSelf: true, incoming: false, connecting: false };
  const room = { participantMedia: {}, connectedParticipantIds: [] };
  const roster = stageRoster({ call: callWith([], fields), ...own, ...room, ...sources });
  expect(roster.map(({ livekit_identity }) => livekit_identity)).toEqual(identities);
});

test("a page of another size keeps the first person in view, and no page lies beyond the last", () => {
  const items = Array.from({ length: 45 }, (_, index) => `p${index + 1}`);
  const place = followGalleryPlace({ page: 1, capacity: 20 }, items, 20);
  expect(followGalleryPlace(place, items, 9)).toEqual({ page: 2, capacity: 9, firstItem: "p19" });
  expect(followGalleryPlace(place, items.slice(0, 5), 9).page).toBe(0);
});

test("the drawing sheet takes a place of the first page, and nobody is left out", () => {
  const people = Array.from({ length: 20 }, (_, index) => ({ identity: `p${index + 1}` }) as TileFacts);
  const pages = [0, 1].map((page) => galleryPage(people, true, page, 20));
  expect(pages.map(({ hasSheet, tiles }) => [hasSheet, tiles.length])).toEqual([
    [true, 19],
    [false, 1],
  ]);
  expect(pages.flatMap(({ tiles }) => tiles)).toEqual(people);
});

test.for([
  ["auto", 1399, "call", "top"],
  ["auto", 1400, "call", "right"],
  ["floating", 1400, "call", "right"],
  ["right", 800, "call", "right"],
  ["auto", 1000, "conference", "right"],
  ["top", 2000, "conference", "top"],
  ["floating", 800, "conference", "floating"],
  ["floating", 390, "conference", "top"],
] as const)("the strip, set to %s, at %i px of a %s stands: %s", ([preference, width, kind, placement]) => {
  const situation = { width, conference: kind === "conference", isPhoneLayout: width < 720 };
  expect(resolveShareStripPlacement(preference, situation)).toBe(placement);
});
