/*
 * Creates the office bot as a user and fills its chat with one person by three exchanges. The
 * bot's lines are the same speeches that the live bot gives, passed through the same botMessage,
 * so sample buttons and keyboards work like real ones.
 */
import { addUser, userById } from "../../accounts/users.ts";
import { addConversation, seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import { shippedFile } from "../../fileStore.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, sampleId, type SampleChat } from "../../sample/facts.ts";
import { botMessage } from "./botMessage.ts";
import { GREETING, ROOM_CHOICE, WIFI } from "./officeBot.ts";

export const OFFICE_BOT = { id: sampleId("bot office"), name: "Бот офиса", username: "sever_office_bot" };
export const BOT_CHAT: SampleChat = { id: sampleId("chat office bot"), title: OFFICE_BOT.name };

const MINUTE = 60_000;

/** Павел's chat with the bot, four days old and read. */
export function addBotChat(organisation: Organisation, now: number): void {
  const day = new Date(now);
  day.setDate(day.getDate() - 4);
  // `setHours` returns the timestamp, 9:40 local time. As the loop adds a minute before storing,
  // the exchanges fall at 9:41, 9:42 and 9:43.
  let createdAt = day.setHours(9, 40, 0, 0);
  const pavel = userById(organisation, PEOPLE.pavel.id);
  const bot = addUser(organisation, {
    id: OFFICE_BOT.id,
    firstName: OFFICE_BOT.name,
    isVirtual: true,
    photo: shippedFile("resources/bots/office-bot.svg", "image/svg+xml"),
    photoVersion: 1,
    profileCompletedAt: createdAt,
  });
  const chat = addConversation(organisation, { id: BOT_CHAT.id, type: "dm", createdAt }, [pavel, bot]);
  const exchanges = [
    ["/start", GREETING],
    ["Гостевой Wi-Fi", WIFI],
    ["Забронировать переговорную", ROOM_CHOICE],
  ] as const;
  for (const [body, speech] of exchanges) {
    createdAt += MINUTE;
    // Question and answer carry the same time, so the question has to be stored first.
    storeMessage(organisation, seatIn(organisation, chat.id, pavel.id), { body, createdAt });
    storeMessage(organisation, seatIn(organisation, chat.id, bot.id), { ...botMessage(speech), createdAt });
  }
  // Done after the loop, so that the last exchange counts as read for both members.
  for (const member of chat.members.values()) member.readAt = chat.lastPostedAt;
}
