/*
 * Fills chats with dated messages that carry pictures, files and links. Lists of OldLine tuples,
 * written by hand or generated as albums, go to prependHistory, which finds the sender's seat,
 * works out the time and stores the message. The lists must run from oldest to newest, because a
 * tuple's place in its list becomes its index in the chat.
 */
import { seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import type { Organisation, StoredAttachment } from "../../organisation.ts";
import { CHATS, PEOPLE, sampleId, type PersonKey } from "../../sample/facts.ts";
import { attachment, MEDIA_CHAT, picture } from "../attachments/sampleMedia.ts";

type OldLine = [daysAgo: number, who: PersonKey, body: string, attachments?: StoredAttachment[]];

/**
 * These five helpers fix the source picture and its size and leave the name to the caller, so one
 * image can appear many times under different names.
 */
const dawn = (name: string) => picture("altai-dawn.webp", `${name}.webp`, 960, 640);
const lake = (name: string) => picture("altai-lake.webp", `${name}.webp`, 720, 480);
const night = (name: string) => picture("altai-night.webp", `${name}.webp`, 720, 480);
const forest = (name: string) => picture("forest.webp", `${name}.webp`, 480, 480);
const city = (name: string) => picture("city.webp", `${name}.webp`, 480, 480);

/** Months of pictures, files and links before the week of the launch. */
export function addSampleSharedContent(organisation: Organisation, now: number): void {
  // Built once as a plain attachment; the last entry of the first list copies it and sets the
  // kind, size and playback state of a video.
  const clip = attachment("card-promo.mp4", "video/mp4", "Черновой монтаж.mp4");
  prependHistory(organisation, CHATS.pavelMarina.id, now, [
    [96, "marina", "Привезла из поездки, вдруг пригодится", [dawn("Перевал"), forest("Тайга"), lake("Берег")]],
    [95, "pavel", "Пригодится! Сложил в общую папку: https://disk.example.com/altai"],
    [63, "pavel", "Вид из нового офиса", [city("Огни"), night("Поздний вечер")]],
    [41, "marina", "Список точек", [attachment("branches.csv", "text/csv", "Точки выдачи.csv")]],
    [34, "marina", "Для стенда, выбирай", [lake("Стенд 1"), forest("Стенд 2"), night("Стенд 3"), city("Стенд 4")]],
    [20, "pavel", "На вычитку", [attachment("branch-guide.pdf", "application/pdf", "Инструкция кассира.pdf")]],
    [19, "marina", "Замечания оставила здесь: https://wiki.example.com/retail/notes"],
    [12, "pavel", "", [{ ...clip, kind: "video", width: 640, height: 360, playback: "ready" }, dawn("Обложка")]],
  ]);
  prependHistory(organisation, MEDIA_CHAT.id, now, [
    [88, "olga", "Начинаю собирать настроение", [forest("Настроение 1"), night("Настроение 2"), city("Настроение 3")]],
    [87, "olga", "Вся подборка: https://boards.example.com/north-mood"],
    [52, "aliya", "Смета на съёмку", [attachment("branches.csv", "text/csv", "Смета.csv")]],
    [45, "olga", "Первые пробы цвета", [lake("Проба 1"), dawn("Проба 2")]],
    [18, "ilya", "Размеры для витрин приложений: https://wiki.example.com/design/sizes"],
  ]);
}

/** So many pictures in albums of ten, an album a day until yesterday. */
export function addPictureHistory(
  organisation: Organisation,
  conversationId: string,
  count: number,
  now: number,
): void {
  const motifs = [dawn, forest, lake, city, night];
  // A count of 50 gives five albums, the first dated 5 days ago and the last 1 day ago. The count
  // should be a multiple of ten, since a fraction in the length is dropped: 25 gives two albums.
  const albums = Array.from({ length: count / 10 }, (_, album): OldLine => {
    // Two rounds of the five motifs make the ten pictures; count, album and place together keep
    // their names apart.
    const pictures = [...motifs, ...motifs].map((motif, place) => motif(`Снимок ${count}-${album}-${place}`));
    return [count / 10 - album, "marina", "", pictures];
  });
  prependHistory(organisation, conversationId, now, albums);
}

/** Puts messages, oldest first, before all that a chat holds. What is read and what came last stay as they are. */
function prependHistory(organisation: Organisation, conversationId: string, now: number, lines: OldLine[]): void {
  for (const [place, [daysAgo, who, body, attachments = []]] of lines.entries()) {
    const { conversation, member } = seatIn(organisation, conversationId, PEOPLE[who].id);
    const day = new Date(now);
    // setDate rolls back over the start of a month: 20 days before the 5th falls in the month
    // before.
    day.setDate(day.getDate() - daysAgo);
    const createdAt = day.setHours(12, 30, 0, 0);
    // storeMessage works on copies with no messages and a zero lastPostedAt, so fields it sets on
    // them do not reach the real chat or member. The copies are shallow: objects nested inside are
    // still shared.
    const then = { conversation: { ...conversation, messages: [], lastPostedAt: 0 }, member: { ...member } };
    const id = sampleId(`old message ${conversationId} ${place}`);
    conversation.messages.splice(place, 0, storeMessage(organisation, then, { id, body, attachments, createdAt }));
  }
}
