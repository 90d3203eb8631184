import type { StickerPack } from "../../records/stickerPack.ts";
import { emojiKeywordsText } from "../emoji/emojiCatalogue.ts";
import { createSearchMatcher } from "../emoji/searchRules.ts";
import type { FeaturedStickerPack } from "./featuredStickerPacks.ts";

export function filterFeaturedPacks(rows: readonly FeaturedStickerPack[], query: string) {
  if (!query.trim()) return rows;
  const matches = createSearchMatcher(query);
  return rows.filter(({ title, ref, subtitle, tags }) => matches([title, ref, subtitle, ...tags].join(" ")));
}

/** A sticker is found by its own words, by those of its pack and by those of its emoji. */
export function filterStickerPacks(packs: readonly StickerPack[], query: string): readonly StickerPack[] {
  if (!query.trim()) return packs;
  const matches = createSearchMatcher(query);
  return packs.flatMap((pack) => {
    const stickers = pack.stickers?.filter(({ title, source_pack_ref, tags, emoji }) => {
      const own = [title, source_pack_ref, ...(tags ?? []), emojiKeywordsText(emoji ?? "")];
      return matches([pack.title, pack.source_pack_ref, ...own].join(" "));
    });
    return stickers?.length ? { ...pack, stickers } : [];
  });
}
