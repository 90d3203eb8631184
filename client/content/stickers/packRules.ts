import type { StickerPack, StickerScope } from "../../records/stickerPack.ts";

/** The short name of a pack in lower case, from its link, "@name" or the name itself. */
export function parseStickerPackRef(text: string): string {
  const typed = text.trim().replace(/^@/, "");
  // People copy links without the scheme too.
  const [, linked] = /^[^?#]*\/add(?:stickers|emoji)\/([^/?#]+)/.exec(typed) ?? [];
  return (linked ?? typed.replace(/[/?#].*/s, "")).trim().toLowerCase();
}

export function packRefOf({ source_pack_ref, id }: StickerPack): string {
  return parseStickerPackRef(source_pack_ref || id.replace(/^telegram-/, ""));
}

export function isMyPack({ scopes }: StickerPack): boolean {
  return scopes?.includes("user") ?? false;
}

/** The scope "space" may stand for another space than this one. */
export function isInSpace({ scopes, space_ids }: StickerPack, spaceId: string): boolean {
  return space_ids?.length ? space_ids.includes(spaceId) : (scopes?.includes("space") ?? false);
}

/** The pack of this reference, once it belongs to the user or to the space. */
export function findAddedPack(
  packs: readonly StickerPack[],
  reference: string,
  { scope, spaceId = "" }: { scope: StickerScope; spaceId?: string },
): StickerPack | undefined {
  const pack = packs.find((held) => packRefOf(held) === parseStickerPackRef(reference));
  return pack && (scope === "user" ? isMyPack(pack) : isInSpace(pack, spaceId)) ? pack : undefined;
}

/** A pack with the owners of both records: an answer names only those that its request was about. */
export function withOwnersOf(pack: StickerPack, other: Partial<StickerPack> | undefined): StickerPack {
  return {
    ...pack,
    scopes: [...new Set([...(pack.scopes ?? []), ...(other?.scopes ?? [])])],
    space_ids: [...new Set([...(pack.space_ids ?? []), ...(other?.space_ids ?? [])])],
  };
}

export function withoutSpace(pack: StickerPack, spaceId: string): StickerPack {
  const space_ids = pack.space_ids?.filter((id) => id !== spaceId) ?? [];
  return { ...pack, space_ids, scopes: pack.scopes?.filter((scope) => scope !== "space" || space_ids.length > 0) };
}
