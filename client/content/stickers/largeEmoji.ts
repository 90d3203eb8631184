import type { PackSticker, StickerPack } from "../../records/stickerPack.ts";

const PACK_ID = "emoji-large";
const LARGE_EMOJIS = "😀 😂 😍 😎 🥳 😢 😮 👍 \u2764\uFE0F 🔥 🙏 🫶 ✨ ✅ 🎉 🚀 💡 👀 💪 👏".split(" ");
const EMOJI_FONTS = "Apple Color Emoji, Segoe UI Emoji, Noto Color Emoji, sans-serif";

/** The pack that is there without the server. */
export function buildLargeEmojiPacks(): StickerPack[] {
  return [{ id: PACK_ID, title: "Большие эмодзи", stickers: LARGE_EMOJIS.map(createEmojiSticker) }];
}

/** The server reads the emoji back from the id. */
export function createEmojiSticker(emoji: string): PackSticker {
  const base64 = btoa(String.fromCharCode(...new TextEncoder().encode(emoji)));
  const picture = svgDataUrl(
    `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" viewBox="0 0 256 256">` +
      `<text x="128" y="172" text-anchor="middle" font-size="148" font-family="${EMOJI_FONTS}">${emoji}</text></svg>`,
  );
  return {
    id: `emoji-${base64.replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "")}`,
    pack_id: PACK_ID,
    title: emoji,
    emoji,
    kind: "emoji_sticker",
    format: "svg",
    animated: false,
    asset_url: picture,
    preview_url: picture,
  };
}

function svgDataUrl(svg: string): string {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}
