import { addUser, userById } from "../accounts/users.ts";
import { addConversation, addMember } from "../chats/membership.ts";
import { storeMessage } from "../chats/posting.ts";
import type { Conversation, Organisation, Role, User } from "../organisation.ts";
import { generateRequests } from "../resources/serviceRequests/generatedRequests.ts";
import { addPictureHistory } from "../resources/sharedContent/sampleSharedContent.ts";
import { PEOPLE, sampleId, type SampleChat } from "./facts.ts";

export interface GeneratedSize {
  /** How many chats Павел has. */
  chats: number;
  /** The lengths of the first chats of his list: groups with Марина, all read. The others hold a few messages. */
  histories?: number[];
  /** How many personal folders his chats are dealt into. */
  folders?: number;
  /** How many members the first groups have in all, where they need more than the usual four. */
  crowds?: number[];
  /** How many members each of his spaces has. */
  spaces?: number[];
  /** How many clients' requests wait in the one queue of a space of his. */
  requests?: number;
  /** How many pictures the first groups hold from earlier days, in tens. */
  pictures?: number[];
  /** The same seed gives the same texts. */
  seed?: number;
}

interface History {
  length: number;
  /** How many of the last messages the first member has not read. */
  unread: number;
  bodyOf(index: number): string;
}

const MINUTE = 60_000;
const TEAMS = ["Розница", "Эквайринг", "Кредиты", "Поддержка", "Логистика", "Аналитика", "Отделение", "Проект"];
const FIRST_NAMES = ["Андрей", "Борис", "Глеб", "Дмитрий", "Егор", "Кирилл", "Лев", "Максим", "Роман", "Фёдор"];
const LAST_NAMES = ["Белов", "Волков", "Демидов", "Ершов", "Жуков", "Зайцев", "Крылов", "Лебедев", "Морозов"];
const PHRASES = [
  "Принято, сделаю сегодня",
  "Спасибо!",
  "Давайте обсудим после обеда",
  "Отправил расчёт на почту, посмотрите, когда будет минута",
  "Клиент подтвердил встречу на четверг",
  "А кто у нас отвечает за это отделение?",
  "Проверила ещё раз: цифры сходятся, расхождение было из-за округления в старой выгрузке. В следующем отчёте поправим формулу, чтобы вопрос не возвращался.",
  "Хорошо 👍",
  "Срок — **пятница**, дальше переносить некуда",
  "Описание здесь: https://wiki.example.com/process",
  "В журнале видно `timeout` на втором шаге",
  "Осталось:\n\n- согласовать текст\n- проверить ссылки\n- отправить",
];

/** The chat at this place of the list, counted from 0. A direct one is titled by its peer instead. */
export function generatedChat(index: number): SampleChat {
  return { id: sampleId(`generated chat ${index}`), title: `${cycle(TEAMS, index)} ${index + 1}` };
}

export function generatedSpace(index: number): SampleChat {
  return { id: sampleId(`generated space ${index}`), title: `Филиал ${index + 1}` };
}

export function generateChats(organisation: Organisation, size: GeneratedSize, now: number): void {
  const { chats, histories = [], folders = 0, seed = 1 } = size;
  const random = seededRandom(seed);
  const regulars = [PEOPLE.pavel, PEOPLE.marina, PEOPLE.ilya, PEOPLE.olga].map(({ id }) => userById(organisation, id));
  const bodyOf = () => cycle(PHRASES, random(PHRASES.length));

  const ownFolders = userById(organisation, PEOPLE.pavel.id).folders;
  for (let number = 1; number <= folders; number++) {
    ownFolders.push({ id: sampleId(`generated folder ${number}`), title: `Папка ${number}`, conversationIds: [] });
  }

  for (let index = 0; index < chats; index++) {
    if (folders > 0) cycle(ownFolders, index).conversationIds.push(generatedChat(index).id);
    const asked = histories[index];
    const length = asked ?? 1 + random(3);
    const unread = asked === undefined && random(8) === 0 ? length : 0;
    const createdAt = now - (index * 7 + length + 1) * MINUTE;
    const direct = asked === undefined && isDirect(index);
    const users = direct ? [...regulars.slice(0, 1), addEmployee(organisation, index, now)] : regulars;
    const details = { ...generatedChat(index), type: direct ? "dm" : "group", createdAt } as const;
    const conversation = addConversation(organisation, details, users);
    fillHistory(organisation, conversation, { length, unread, bodyOf });
    addPictureHistory(organisation, conversation.id, size.pictures?.[index] ?? 0, createdAt);
    while (conversation.members.size < (size.crowds?.[index] ?? 0)) {
      addMember(conversation, addEmployee(organisation, chats + organisation.users.size, now));
    }
  }

  for (const [index, members] of (size.spaces ?? []).entries()) {
    const ownerId = PEOPLE.pavel.id;
    const roles = new Map<string, Role>([[ownerId, "owner"]]);
    while (roles.size < members)
      roles.set(addEmployee(organisation, chats + organisation.users.size, now).id, "member");
    const space = { ...generatedSpace(index), description: "", photoVersion: 0, ownerId, createdAt: now };
    organisation.spaces.set(space.id, { ...space, roles, folders: [] });
  }
  if (size.requests) generateRequests(organisation, size.requests, now);
}

/** A message a minute from the conversation's start, by the members in turn, two each. */
export function fillHistory(organisation: Organisation, conversation: Conversation, history: History): void {
  const members = [...conversation.members.values()];
  const others = members.slice(1);
  const firstUnread = history.length - history.unread;
  for (let index = 0; index < history.length; index++) {
    const member = cycle(index < firstUnread ? members : others, index >> 1);
    const createdAt = conversation.createdAt + (index + 1) * MINUTE;
    storeMessage(organisation, { conversation, member }, { body: history.bodyOf(index), createdAt });
  }
  for (const member of members) {
    member.readAt = conversation.createdAt + (others.includes(member) ? history.length : firstUnread) * MINUTE;
  }
}

/** Beyond the asked histories every third chat is a direct one, with a person of its own. */
function isDirect(index: number): boolean {
  return index % 3 === 2;
}

function addEmployee(organisation: Organisation, index: number, now: number): User {
  return addUser(organisation, {
    id: sampleId(`generated person ${index}`),
    phone: `+7900${String(index).padStart(7, "0")}`,
    firstName: cycle(FIRST_NAMES, index),
    lastName: cycle(LAST_NAMES, Math.floor(index / 30)),
    profileCompletedAt: now,
    acceptedTermsEdition: organisation.termsEdition,
  });
}

function cycle<T>(items: T[], index: number): T {
  const item = items[index % items.length];
  if (item === undefined) throw new Error("There is nothing to choose from");
  return item;
}

/** Gives whole numbers from 0 up to, but without, a bound. */
function seededRandom(seed: number): (bound: number) => number {
  let state = seed;
  return (bound) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * bound);
  };
}
