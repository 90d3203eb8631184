import type { Sticker } from "./message.ts";

export type StickerScope = "user" | "space";

export interface PackSticker extends Sticker {
  pack_id?: string;
  source_pack_ref?: string;
  tags?: string[];
  animated?: boolean;
}

export interface StickerPack {
  id: string;
  title: string;
  source_pack_ref?: string;
  scopes?: StickerScope[];
  space_ids?: string[];
  stickers?: PackSticker[];
}
