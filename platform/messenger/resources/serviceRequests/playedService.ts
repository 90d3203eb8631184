import { setTimeout as sleep } from "node:timers/promises";
import { announceTyping } from "../../chats/announcements.ts";
import { findSeat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import { markRead } from "../../chats/reading.ts";
import type { Caller } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredMessage } from "../../organisation.ts";
import { joinCall } from "../calls/callCourse.ts";
import { SAMPLE_CLIENT_IDS } from "./sampleRequests.ts";
import { PRINTER } from "./sampleVisitedSpace.ts";
import { isServiceChat, type ServiceChat } from "./storedService.ts";

const READING_MS = 1500;
const TYPING_MS = 2500;
const ANSWER_PAUSE_MS = 2000;
/** A client who has been helped remembers something. */
const RETURN_MS = 20_000;

const CLIENT_ANSWERS = [
  "Спасибо, что быстро ответили! Сейчас проверю",
  "Всё заработало. Выручили!",
  "Хорошо, тогда жду. Если что, напишу сюда же",
];
const CLIENT_RETURNS = "Ой, и ещё один вопрос: можно получить об этом справку?";
const PRINTER_ANSWERS = [
  "Здравствуйте! Это Лев из «Полярного круга». Посмотрю по вашему заказу и напишу через пару минут",
  "Нашёл: тираж уже на резке, завтра утром передадим курьеру. Трек-номер пришлю сюда",
  "Принял, записал в заказ. Если понадобится изменить макет, лучше позвоните: кнопка вверху чата",
];

/** So that one person alone can try both sides: clients answer the bank's operators, and a print shop its clients. */
export function playedService(messenger: Messenger): void {
  const { organisation, happenings, settings, closing, realtime, media } = messenger;
  const latest = new Map<string, StoredMessage>();
  const returned = new Set<string>();

  const pause = (milliseconds: number) => sleep(milliseconds * settings.answerPace, undefined, { ref: false });
  const isPlayed = (userId: string) =>
    settings.answers &&
    !closing.aborted &&
    (userId === PRINTER.id || SAMPLE_CLIENT_IDS.has(userId)) &&
    realtime.socketCount(userId) === 0;

  async function write(chat: ServiceChat, userId: string, body: string, isDue: () => boolean): Promise<void> {
    await pause(READING_MS);
    const seat = findSeat(organisation, chat.id, userId);
    if (!seat || !isDue()) return;
    markRead(messenger, seat, chat.lastPostedAt);
    announceTyping(messenger, seat, true);
    await pause(TYPING_MS);
    announceTyping(messenger, seat, false);
    if (isPlayed(userId) && isDue()) postMessage(messenger, seat, { body });
  }

  const complain = (error: unknown) => console.error("A made-up client could not answer", error);

  happenings.on("posted", (chat, message) => {
    if (!isServiceChat(chat)) return;
    const { clientId } = chat.service;
    const answererId = message.senderId === clientId ? PRINTER.id : clientId;
    const pool = answererId === PRINTER.id && clientId !== PRINTER.id ? PRINTER_ANSWERS : CLIENT_ANSWERS;
    if (message.senderId === answererId || !chat.members.has(answererId) || !isPlayed(answererId)) return;
    latest.set(chat.id, message);
    const given = chat.messages.filter(({ body }) => pool.includes(body)).length;
    const body = pool[given];
    if (body) write(chat, answererId, body, () => latest.get(chat.id) === message).catch(complain);
  });

  happenings.on("clientServed", (chat) => {
    if (!isServiceChat(chat) || returned.has(chat.id) || !isPlayed(chat.service.clientId)) return;
    returned.add(chat.id);
    const isStillDone = () => chat.service.status === "resolved";
    pause(RETURN_MS)
      .then(() => write(chat, chat.service.clientId, CLIENT_RETURNS, isStillDone))
      .catch(complain);
  });

  const printer = organisation.users.get(PRINTER.id);
  if (!printer) return;
  const device: Caller = { user: printer, sessionId: "", deviceId: "made-up" };
  happenings.on("rung", (call, callee) => {
    if (callee !== printer || !settings.answersCalls || !media.isEmbedded) return;
    pause(ANSWER_PAUSE_MS)
      .then(() => {
        const isWanted = !closing.aborted && call.participants.get(printer.id)?.state === "ringing";
        if (isWanted && realtime.socketCount(printer.id) === 0) joinCall(messenger, call, device, false);
      })
      .catch(complain);
  });
}
