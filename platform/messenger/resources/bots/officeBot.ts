/*
 * Decides what the office bot says, without posting anything itself. Written messages go through
 * officeReply and pressed buttons through officeCallback; both read and change the given state. A
 * booking is made by buttons alone, from room to hour, while a pass is ordered by typing, so its
 * half-finished order is remembered per user between messages. Button data carries the whole
 * choice, and the speech of one step holds the buttons of the next.
 */
import { searchForm } from "../../searchForm.ts";
import type { BotSpeech, ComposerMarkup } from "./botMessage.ts";

export interface OfficeState {
  /** Who holds each room at each hour. */
  bookings: Map<string, string>;
  /** By user: a pass that is being ordered, and its guest once they are named. */
  passes: Map<string, { guest?: string }>;
}

export interface CallbackOutcome {
  /** What the pressed message becomes. */
  speech?: BotSpeech;
  /**
   * Goes back to the client as the answer to the press, together with `show_alert`, while the
   * speech is taken out for the message.
   */
  text?: string;
  show_alert?: boolean;
}

/**
 * Rooms and hours travel inside button data that is split at spaces, so neither may contain one.
 */
const ROOMS = ["Байкал", "Ладога"];
const HOURS = ["11:00", "14:00", "16:00"];
const DAYS = ["Сегодня", "Завтра"];

/** Each is reached by its command, and by the key of the menu that bears its description. */
export const OFFICE_COMMANDS = [
  { command: "start", description: "Начать сначала" },
  { command: "book", description: "Забронировать переговорную" },
  { command: "my_rooms", description: "Мои брони" },
  { command: "wifi", description: "Гостевой Wi-Fi" },
  { command: "pass", description: "Пропуск для гостя" },
  { command: "hide", description: "Убрать клавиатуру" },
];

/**
 * The slices depend on the order of the commands: the first row holds "book" and "my_rooms", the
 * second "wifi" and "pass". "start" and "hide" get no key.
 */
const MENU: ComposerMarkup = {
  keyboard: [OFFICE_COMMANDS.slice(1, 3), OFFICE_COMMANDS.slice(3, 5)].map((row) => row.map((key) => key.description)),
  resize_keyboard: true,
  input_field_placeholder: "Выберите действие",
};

export const GREETING: BotSpeech = {
  text: [
    ["bold", "Я бот офиса."],
    " Бронирую переговорные и заказываю пропуска гостям.\nНаберите ",
    ["code", "/"],
    " или выберите действие на клавиатуре.",
  ],
  composer: MENU,
};

export const WIFI: BotSpeech = {
  text: [
    "Сеть: ",
    ["code", "Sever-Guest"],
    "\nПароль: ",
    ["spoiler", "polar-2026"],
    "\n",
    ["italic", "Меняется по понедельникам."],
    " ",
    ["text_link", "Правила для гостей", "https://office.example.com/guests"],
  ],
};

export const ROOM_CHOICE: BotSpeech = {
  text: ["Какую переговорную забронировать на сегодня?"],
  buttons: [
    ROOMS.map((room) => ({ text: room, callback_data: `room ${room}` })),
    [{ text: "План этажа", url: "https://office.example.com/plan" }],
  ],
};

export function officeReply(state: OfficeState, userId: string, body: string): BotSpeech {
  // The composer sends Markdown, which escapes some signs.
  const text = body.replaceAll("\\", "").trim();
  // The match ends at the first sign that is no Latin letter, digit or underscore, so
  // "/Book@sever_office_bot" gives "book".
  const typed = /^\/(\w+)/.exec(text)?.[1]?.toLowerCase();
  const command = typed ?? OFFICE_COMMANDS.find((key) => searchForm(key.description) === searchForm(text))?.command;
  // Text that is no command belongs to the pass being ordered, if there is one. Anything typed
  // with a slash, even an unknown command, gets past this line and drops the order below.
  if (!command && state.passes.has(userId)) return passStep(state, userId, text);
  state.passes.delete(userId);
  switch (command) {
    case "start":
      return GREETING;
    case "book":
      return ROOM_CHOICE;
    case "my_rooms":
      return bookingsOf(state, userId);
    case "wifi":
      return WIFI;
    case "pass":
      // An empty entry means that the guest's name is awaited. It has to be set after the deletion
      // above.
      state.passes.set(userId, {});
      return {
        text: ["Как зовут гостя?"],
        composer: { force_reply: true, input_field_placeholder: "Фамилия и имя гостя" },
      };
    case "hide":
      return { text: ["Убрал. Вернуть: ", ["code", "/start"]], composer: { remove_keyboard: true } };
    default:
      return { text: ["Такого я не умею. Наберите ", ["code", "/"], ", чтобы увидеть команды."] };
  }
}

/**
 * "book Байкал 14:00" becomes the action "book" and the slot "Байкал, 14:00", which is the key in
 * `bookings`. Room and hour are not compared with the lists here; the callback route lets through
 * only data that the message's own buttons carry.
 */
export function officeCallback(state: OfficeState, userId: string, data: string): CallbackOutcome {
  const [action, room = "", hour = ""] = data.split(" ");
  const slot = `${room}, ${hour}`;
  const holder = state.bookings.get(slot);
  if (action === "room") return { speech: hourChoice(state, room) };
  if (action === "book") {
    // The hour may have been taken since the buttons were drawn, so the holder is looked up at the
    // press and the hours are drawn afresh. The user's own booking counts as taken too.
    if (holder) return { speech: hourChoice(state, room), text: `${slot}: уже занято.`, show_alert: true };
    state.bookings.set(slot, userId);
    const buttons = [[{ text: "Отменить бронь", callback_data: `free ${room} ${hour}` }]];
    return { speech: { text: ["Забронировано: ", ["bold", slot]], buttons }, text: "Готово" };
  }
  if (action === "free") {
    // A slot that nobody holds any more fails this test as well. With no speech returned, the
    // message keeps its button.
    if (holder !== userId) return { text: "Отменить бронь может только тот, кто её сделал.", show_alert: true };
    state.bookings.delete(slot);
    return { speech: { text: [["strikethrough", slot], "\nПереговорная снова свободна."] }, text: "Бронь отменена" };
  }
  // Reached by "back", and by any action that is not known above.
  return { speech: ROOM_CHOICE };
}

function hourChoice({ bookings }: OfficeState, room: string): BotSpeech {
  // A taken hour keeps its booking data, so pressing it leads to the alert in officeCallback.
  const hours = HOURS.map((hour) => ({
    text: bookings.has(`${room}, ${hour}`) ? `${hour} · занято` : hour,
    callback_data: `book ${room} ${hour}`,
  }));
  return { text: [["bold", room], ": на какое время?"], buttons: [hours, [{ text: "Назад", callback_data: "back" }]] };
}

function bookingsOf({ bookings }: OfficeState, userId: string): BotSpeech {
  // Sorting the slots as text groups them by room and then by time, which works because each hour
  // has two digits.
  const own = [...bookings].filter(([, holder]) => holder === userId).map(([slot]) => slot);
  return { text: own.length > 0 ? [["bold", "Ваши брони"], `\n${own.sort().join("\n")}`] : ["Броней пока нет."] };
}

/**
 * Takes the name first and the day second. After "/pass", "Анна" is kept as the guest and the day
 * is asked for; "Завтра" then completes the order, clears the entry and brings back the menu that
 * the keyboard of days had replaced.
 */
function passStep({ passes }: OfficeState, userId: string, text: string): BotSpeech {
  const guest = passes.get(userId)?.guest;
  if (guest && DAYS.includes(text)) {
    passes.delete(userId);
    return { text: [`Пропуск на ${text.toLowerCase()} заказан: `, ["bold", guest]], composer: MENU };
  }
  // Once a name is kept, text that is not one of the days does not overwrite it: the day is simply
  // asked for again. A new name is cut to 80 UTF-16 units.
  passes.set(userId, { guest: guest ?? text.slice(0, 80) });
  return { text: ["На какой день?"], composer: { keyboard: [DAYS], one_time_keyboard: true, resize_keyboard: true } };
}
