import { createEmojiSticker } from "../../../../client/content/stickers/largeEmoji.ts";
import { seatIn } from "../../chats/membership.ts";
import { storeMessage, type MessageContent } from "../../chats/posting.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, sampleId, type PersonKey, type SampleChat } from "../../sample/facts.ts";
import { playScript } from "../../sample/script.ts";
import { stickerById } from "./knownPacks.ts";

export const STICKER_CHAT: SampleChat = { id: sampleId("chat stickers"), title: "Кофе на пятом этаже" };

const MEMBERS: PersonKey[] = ["anna", "pavel", "olga", "denis"];
const LINE_SPACING_MS = 2 * 60_000;

/** A chat with every kind of sticker in it, four days old and read by all. */
export function addStickerChat(organisation: Organisation, now: number): void {
  playScript(organisation, { ...STICKER_CHAT, type: "group", members: MEMBERS, lines: [] }, now);
  const seatOf = (who: PersonKey) => seatIn(organisation, STICKER_CHAT.id, PEOPLE[who].id);
  const wolfId = sampleId("message sticker");
  const lines: [PersonKey, Partial<MessageContent>][] = [
    ["denis", { id: wolfId, sticker: stickerById("beast-wolf") }],
    ["anna", { body: "Раз так, с меня пирог. В четыре у кофемашины", replyToId: wolfId }],
    ["pavel", { sticker: createEmojiSticker("🎉") }],
    ["olga", { sticker: stickerById("mood-thanks") }],
  ];
  const day = new Date(now);
  day.setDate(day.getDate() - 4);
  let createdAt = day.setHours(15, 20, 0, 0);
  for (const [who, content] of lines) {
    storeMessage(organisation, seatOf(who), { body: "", createdAt: (createdAt += LINE_SPACING_MS), ...content });
  }
  for (const who of MEMBERS) seatOf(who).member.readAt = createdAt;
}
