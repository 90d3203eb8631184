/*
 * Fills the messenger with sample meetings: a planned review, sessions already held in some chats,
 * and a guest waiting at a door. `sampleConferences` uses the stored review as the sign that the
 * samples exist, and adds the held sessions only when it is missing. Held sessions hang on a
 * chat's reusable conference, which `sampleChatConference` finds or creates.
 */
import { addUser, userById } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { CHATS, PEOPLE, type PersonKey, SAMPLE_CONFERENCE_LINK, sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { timeOf, type When } from "../../sample/script.ts";
import { storedPlans } from "../conferencePlanning/storedPlan.ts";
import { addConference } from "./conferenceCourse.ts";
import {
  type ConferenceSession,
  runningSession,
  type SessionPerson,
  statusOf,
  storedConferences,
  type StoredConference,
} from "./storedConference.ts";

interface HeldMeeting {
  chat: keyof typeof CHATS;
  when: When;
  /**
   * Length of the whole meeting; the arrival times are spread in proportion to it.
   */
  minutes: number;
  /** The first of them called the others. */
  people: PersonKey[];
  /**
   * They were called and did not answer, so they get an invitation but no join time.
   */
  absent?: PersonKey[];
}

const MINUTE = 60_000;
/**
 * The review's start is rounded up to a multiple of this: at 10:20 it becomes 11:00, and exactly
 * 11:00 stays.
 */
const HOUR = 60 * MINUTE;
export const SAMPLE_GUEST_ID = sampleId("guest of a meeting");
/**
 * The review is looked up under this id. Changing the text it is made from would make an existing
 * review look absent, and the held meetings would be added a second time.
 */
const REVIEW_ID = sampleId("conference launch review");

const HELD_MEETINGS: HeldMeeting[] = [
  {
    chat: "committee",
    when: [6, "11:00"],
    minutes: 48,
    people: ["sergey", "pavel", "viktor", "aliya"],
    absent: ["marina"],
  },
  {
    chat: "pilot",
    when: [2, "15:01"],
    minutes: 3,
    people: ["marina", "aliya", "pavel", "sergey", "timur", "ilya", "anna", "denis", "olga", "viktor"],
  },
  { chat: "launch", when: [1, "16:30"], minutes: 23, people: ["pavel", "marina", "olga", "ilya"], absent: ["anna"] },
];

/** Meetings that were held, and one to come that a guest can follow a link to. */
export function sampleConferences(messenger: Messenger): void {
  // Whoever may not start it waits on its page, and is let in when the organiser comes.
  const plan = {
    revision: 1,
    timeZone: "Europe/Moscow",
    startedAtOnce: true,
    autoStart: false,
    inChat: false,
    key: "",
  };
  // Written on every call, also when the review is already stored, so its past meetings and
  // invitations start empty again.
  storedPlans(messenger).set(REVIEW_ID, { ...plan, past: [], invitations: [] });
  const known = storedConferences(messenger).get(REVIEW_ID);
  const review = known ?? addReview(messenger);
  // It always starts at the next full hour, until somebody opens it.
  if (statusOf(review) === "planned") review.plannedStartAt = Math.ceil(Date.now() / HOUR) * HOUR;
  const { conversations } = messenger.organisation;
  // Sessions are pushed without a check for duplicates, so this condition is what keeps a second
  // call from doubling them. Chats that do not exist here are passed over.
  const meetings = known ? [] : HELD_MEETINGS.filter(({ chat }) => conversations.has(CHATS[chat].id));
  for (const meeting of meetings) addHeldMeeting(messenger, meeting);
}

/** The permanent conference of a sample chat. */
export function sampleChatConference(messenger: Messenger, { id: chatId, title }: { id: string; title: string }) {
  const known = storedConferences(messenger)
    .values()
    .find((each) => each.reusable && each.chatId === chatId);
  // The chat's first member becomes the creator; a chat that is missing or has no members falls
  // back to a fixed person.
  const members = messenger.organisation.conversations.get(chatId)?.members.values();
  const creator = members?.next().value?.user ?? userById(messenger.organisation, PEOPLE.pavel.id);
  const id = sampleId(`conference ${title}`);
  return known ?? addConference(messenger, { id, title, creator, spaceId: BANK_SPACE_ID, chatId, reusable: true });
}

/** Somebody from outside, who asks to come into a meeting that goes on. */
export function askToComeIn(messenger: Messenger, conference: StoredConference): void {
  const id = SAMPLE_GUEST_ID;
  const { users } = messenger.organisation;
  const details = { id, phone: "+79990000377", firstName: "Лев", lastName: "Белкин", appearsOnline: true };
  // A guest who is already a user is taken as is, so asking again adds no second account.
  const user = users.get(id) ?? addUser(messenger.organisation, details);
  // Without a running session nobody is put at the door, so the session has to be opened first. An
  // earlier entry of the guest is replaced, and the wait begins anew.
  runningSession(conference)?.people.set(id, { user, admission: "pending_approval" });
}

/**
 * Belongs to no chat and is not reusable. No start time is given here; `sampleConferences` sets it
 * while the review is still planned.
 */
function addReview(messenger: Messenger): StoredConference {
  return addConference(messenger, {
    id: REVIEW_ID,
    title: "Карта Север: смотр перед запуском",
    description: "Покажем оформление карты в приложении и ответим на вопросы партнёров.",
    creator: userById(messenger.organisation, PEOPLE.pavel.id),
    spaceId: BANK_SPACE_ID,
    invitedIds: new Set([PEOPLE.marina.id, PEOPLE.olga.id]),
    plannedMinutes: 45,
    joinLinkToken: SAMPLE_CONFERENCE_LINK,
  });
}

function addHeldMeeting(messenger: Messenger, { chat, when, minutes, people, absent = [] }: HeldMeeting): void {
  const conference = sampleChatConference(messenger, CHATS[chat]);
  const startedAt = timeOf(when, Date.now());
  const endedAt = startedAt + minutes * MINUTE;
  const userOf = (key: PersonKey): User => userById(messenger.organisation, PEOPLE[key].id);
  // Four people in 48 minutes: a sixth is 8 minutes, so they join at 0, 2, 4 and 6 minutes. The
  // index is divided by the number of people, so the last one comes before the sixth is over. They
  // leave together at the end.
  const came = people.map((key, index): SessionPerson => {
    // Everybody is there after the first sixth of it.
    const joinedAt = startedAt + (index / people.length) * (minutes / 6) * MINUTE;
    return { user: userOf(key), firstJoinedAt: joinedAt, joinedAt, leftAt: endedAt };
  });
  const called = absent.map((key): SessionPerson => {
    // The call ran out a minute after the start. There is no `settledAt`, so no ring pause follows
    // from it.
    const invitation = { state: "unanswered" as const, generation: 1, revision: 2, deadline: startedAt + MINUTE };
    return { user: userOf(key), invitation };
  });
  // `endedAt` is set from the beginning, so the session goes straight to the history, and its
  // empty `endpoints` mean that nobody counts as connected.
  const session: ConferenceSession = {
    id: sampleId(`session ${CHATS[chat].title}`),
    title: conference.title,
    startedAt,
    startedBy: userOf(people[0] ?? "pavel"),
    endedAt,
    people: new Map([...came, ...called].map((person) => [person.user.id, person])),
    endpoints: new Map(),
  };
  conference.sessions.push(session);
}
