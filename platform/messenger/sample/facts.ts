import { hash } from "node:crypto";

// Who and what the sample organisation always holds, for the start script and for tests.

export interface SamplePerson {
  id: string;
  phone: string;
  firstName: string;
  lastName: string;
  name: string;
}

export interface SampleChat {
  id: string;
  /** As Павел sees it. */
  title: string;
}

export const SAMPLE_CODE = "123456";
/** An unused invitation of Павел, and the token of a conference link. */
export const SAMPLE_INVITE = "SEVER142";
export const SAMPLE_CONFERENCE_LINK = "launch-review";

export const PEOPLE = {
  pavel: person("Павел", "Орлов", "+79990000142"),
  marina: person("Марина", "Ларина", "+79990000143"),
  viktor: person("Виктор", "Громов", "+79990000144"),
  aliya: person("Алия", "Ахметова", "+79990000145"),
  anna: person("Анна", "Гусева", "+79990000146"),
  denis: person("Денис", "Ковалёв", "+79990000147"),
  ilya: person("Илья", "Никитин", "+79990000148"),
  olga: person("Ольга", "Соколова", "+79990000149"),
  sergey: person("Сергей", "Озеров", "+79990000150"),
  timur: person("Тимур", "Сафин", "+79990000151"),
  vera: person("Вера", "", ""),
};

export type PersonKey = keyof typeof PEOPLE;

export const CHATS = {
  pavelMarina: chat(PEOPLE.marina.name),
  assistant: chat(PEOPLE.vera.name),
  launch: chat("Карта Север: запуск"),
  duty: chat("Дежурная смена"),
  development: chat("Мобильный банк: разработка"),
  committee: chat("Комитет по операционным рискам и непрерывности деятельности"),
  news: chat("Новости банка"),
  /** Its last meeting was recorded, and has its recap there. */
  pilot: chat("Статус пилота"),
  saved: chat("Избранное"),
};

/** Meeting rooms of the bank. */
export const SAMPLE_ROOMS = {
  baikal: room("Байкал"),
  ladoga: room("Ладога"),
};

export const SAMPLE_SIGN_INS = [
  { ...PEOPLE.pavel, note: "leads the card launch; start here" },
  { ...PEOPLE.marina, note: "his colleague, for a second window" },
  { ...PEOPLE.viktor, note: "the moderator" },
];

/** The same UUID for the same name on every machine. */
export function sampleId(name: string): string {
  return hash("sha256", name).replace(/^(.{8})(.{4})(.{3})(.{3})(.{12}).*/, "$1-$2-4$3-8$4-$5");
}

function person(firstName: string, lastName: string, phone: string): SamplePerson {
  const name = `${firstName} ${lastName}`.trim();
  return { id: sampleId(`person ${name}`), phone, firstName, lastName, name };
}

function chat(title: string): SampleChat {
  return { id: sampleId(`chat ${title}`), title };
}

function room(name: string): { id: string; name: string } {
  return { id: sampleId(`room ${name}`), name };
}
