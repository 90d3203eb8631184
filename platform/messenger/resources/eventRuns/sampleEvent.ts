/*
 * Builds the sample event: a group that plans a meeting, a virtual organiser with a seat in it,
 * the organiser's direct chat, and a run already under way. The chats have to be added first,
 * because sampleRuns makes its run just when the group is there. Fixed ids tie the two steps
 * together.
 */
import { addUser, userById } from "../../accounts/users.ts";
import { addConversation, addMember, seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, type PersonKey, sampleId, type SampleChat } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { playScript, type Script } from "../../sample/script.ts";
import { addSamplePolls } from "../polls/samplePolls.ts";
import { ORGANISER_KEY, runOfChat, type StoredRecipient, type StoredRuns } from "./storedRuns.ts";
import { compileNotes } from "./workflow.ts";

export const ORGANISER_ID = sampleId("person organiser");
export const EVENT_CHAT: SampleChat = { id: sampleId("chat event"), title: "Встреча команды запуска" };
export const ORGANISER_CHAT: SampleChat = { id: sampleId("chat organiser"), title: "Организатор" };

/**
 * Compiles to 5 seats with feedback wanted; the last line names no field and goes into the
 * invitation.
 */
const NOTES = `Название: Итоги пилота карты «Север»
Дата: пятница, 17:00
Место: переговорная «Алтай», 6 этаж
Мест: 5
Отзывы: да
Полчаса о цифрах, потом пироги и чай.`;

/**
 * Five registered guests fill the five seats in the notes, which is why the sixth waits. Should
 * one of them decline, "timur" moves up, being the first who waits.
 */
const GUESTS: [PersonKey, StoredRecipient["state"]][] = [
  ["marina", "registered"],
  ["aliya", "registered"],
  ["anna", "registered"],
  ["olga", "registered"],
  ["ilya", "registered"],
  ["timur", "waitlisted"],
  ["denis", "declined"],
  ["sergey", "invited"],
];

const PLANNING: Script = {
  ...EVENT_CHAT,
  type: "group",
  spaceId: BANK_SPACE_ID,
  members: ["pavel", "marina", "aliya", "anna", "olga", "ilya"],
  admins: ["marina"],
  lines: [
    [[2, "11:02"], "marina", "В пятницу подводим итоги пилота. Кто разошлёт приглашения?"],
    [[2, "11:10"], "pavel", "Уже поручил организатору. Ответы видны по кнопке с конвертом в шапке чата"],
  ],
};

/** The organiser, its direct chat with Павел, and a group that prepares a meeting. All of it is read. */
export function addEventChats(organisation: Organisation, now: number): void {
  const organiser = addUser(organisation, {
    id: ORGANISER_ID,
    firstName: ORGANISER_CHAT.title,
    isVirtual: true,
    controllerKey: ORGANISER_KEY,
  });
  organisation.spaces.get(BANK_SPACE_ID)?.roles.set(ORGANISER_ID, "member");
  // The script makes the group, so seats in it can be looked up from here on. The organiser joins
  // afterwards, not being among the script's members.
  playScript(organisation, PLANNING, now);
  const { conversation: group } = seatIn(organisation, EVENT_CHAT.id, PEOPLE.pavel.id);
  addMember(group, organiser);
  addSamplePolls(organisation, group.id);

  const details = { id: ORGANISER_CHAT.id, type: "dm", spaceId: BANK_SPACE_ID, createdAt: group.createdAt } as const;
  addConversation(organisation, details, [organiser, userById(organisation, PEOPLE.pavel.id)]);
  // The greeting is dated an hour before the group's last post.
  const greeting = storeMessage(organisation, seatIn(organisation, ORGANISER_CHAT.id, organiser.id), {
    body: "Я рассылаю приглашения и собираю ответы. Напишите, когда задумаете мероприятие, и я открою его страницу.",
    createdAt: group.lastPostedAt - 3_600_000,
  });
  // Reading up to the greeting leaves Павел nothing unread in this chat.
  seatIn(organisation, ORGANISER_CHAT.id, PEOPLE.pavel.id).member.readAt = greeting.createdAt;
}

/** The meeting of that group is under way. */
export function sampleRuns(organisation: Organisation): StoredRuns {
  const runs: StoredRuns = new Map();
  // Without the group there is no run to show, and the map stays empty.
  if (!organisation.conversations.has(EVENT_CHAT.id)) return runs;
  const run = runOfChat(runs, EVENT_CHAT.id, ORGANISER_ID);
  run.status = "running";
  run.notes = NOTES;
  // One object serves as both, just as start leaves them.
  run.compiled = run.approved = compileNotes(NOTES);
  // Nobody here is imported or has attended, so the mailing has nothing to send until something
  // changes.
  run.recipients = GUESTS.map(([who, state]) => {
    const { id: userId, firstName, lastName, phone } = PEOPLE[who];
    return { id: sampleId(`guest ${who}`), userId, firstName, lastName, phone, state, attended: false };
  });
  return runs;
}
