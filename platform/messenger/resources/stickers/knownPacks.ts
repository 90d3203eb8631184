import { BUILTIN_ART_STICKERS } from "../../../../client/content/stickers/artStickers.ts";
import { featuredStickerPacks } from "../../../../client/content/stickers/featuredStickerPacks.ts";
import { createEmojiSticker } from "../../../../client/content/stickers/largeEmoji.ts";
import type { PackSticker, StickerPack } from "../../../../client/records/stickerPack.ts";
import { Refusal } from "../../http/replies.ts";
import { BEASTS, medallion, stickerPicture } from "./drawings.ts";

interface Drawing {
  id: string;
  title: string;
  emoji: string;
  figure: string;
}

export const BEASTS_PACK_ID = "telegram-northern_beasts";
export const ART_PACK_ID = "sparks";

const BEAST_DRAWINGS: Drawing[] = [
  { id: "beast-fox", title: "Привет!", emoji: "👋", figure: BEASTS.fox },
  { id: "beast-bear", title: "Принято", emoji: "👍", figure: BEASTS.bear },
  { id: "beast-owl", title: "Смотрю", emoji: "👀", figure: BEASTS.owl },
  { id: "beast-seal", title: "Без паники", emoji: "😌", figure: BEASTS.seal },
  { id: "beast-hare", title: "Спасибо", emoji: "🙏", figure: BEASTS.hare },
  { id: "beast-wolf", title: "Запустили", emoji: "😎", figure: BEASTS.wolf },
];
const CAPTIONS = ["Привет!", "Согласен", "Уже иду", "Минутку", "Готово", "До завтра"];

const pictures = new Map<string, string>();

/** Nothing is fetched from outside: these are all the packs that there are, and all are drawn here. */
export const KNOWN_PACKS: readonly StickerPack[] = [
  drawnPack(
    { id: ART_PACK_ID, title: "Искры" },
    [...BUILTIN_ART_STICKERS].map(([id, { label }]) => ({
      id,
      title: label,
      emoji: "✨",
      figure: medallion("✨", 160),
    })),
  ),
  ...featuredStickerPacks.map(({ ref, title, preview }, row) => {
    const id = `telegram-${ref}`;
    const medallions = CAPTIONS.map((caption, index) => {
      const emoji = preview[index % preview.length] ?? "";
      return { id: `${ref}-${index}`, title: caption, emoji, figure: medallion(emoji, row * 47 + index * 25) };
    });
    return drawnPack({ id, title, source_pack_ref: ref }, id === BEASTS_PACK_ID ? BEAST_DRAWINGS : medallions);
  }),
];

/** Whoever has seen a sticker may send it on, so no pack of the sender's is asked for. */
export function stickerById(id: string): PackSticker {
  const emoji = Buffer.from(id.replace(/^emoji-/, ""), "base64url").toString();
  if (id.startsWith("emoji-") && /^\p{RGI_Emoji}$/v.test(emoji)) return createEmojiSticker(emoji);
  const sticker = KNOWN_PACKS.flatMap(({ stickers = [] }) => stickers).find((known) => known.id === id);
  if (!sticker) throw stickerNotFound();
  return sticker;
}

export function pictureOf(stickerId: string): string {
  const picture = pictures.get(stickerId);
  if (!picture) throw stickerNotFound();
  return picture;
}

function drawnPack(pack: StickerPack, drawings: Drawing[]): StickerPack {
  const stickers = drawings.map(({ figure, ...sticker }): PackSticker => {
    pictures.set(sticker.id, stickerPicture(figure, sticker.title));
    const url = `/v1/stickers/${sticker.id}/asset`;
    return { ...sticker, pack_id: pack.id, format: "svg", asset_url: url, preview_url: url };
  });
  return { ...pack, stickers };
}

function stickerNotFound(): Refusal {
  return new Refusal(404, "sticker_not_found", "Такого стикера нет.");
}
