/*
 * Lists, imports, adds and removes sticker packs, for the user or for a space. The changing calls
 * send the owner's scope and space id in the body, even the DELETE, so adding and removing share
 * one path and differ only in the method and the reply.
 */
import type { StickerPack, StickerScope } from "../../records/stickerPack.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { FILE_UPLOAD_TIMEOUT_MS, query } from "./wire.ts";

/** Whose collection changes: the user's own, or that of a space. */
export interface StickerOwner {
  scope: StickerScope;
  spaceId?: string;
}

/**
 * A blank space id counts as none: " " trims to "", becomes undefined, and query then leaves it
 * out, where "" would have given "?space_id=".
 */
export function apiListStickerPacks(token: string, spaceId?: string) {
  return apiRequest<{ packs?: StickerPack[]; manageable_spaces?: { id: string; title: string }[] }>(
    `/v1/stickers/packs${query({ space_id: spaceId?.trim() || undefined })}`,
    { token },
  );
}

export function apiImportStickerPack(token: string, packRef: string, { scope, spaceId }: StickerOwner) {
  const body = { pack_ref: packRef, scope, space_id: spaceId };
  // The server fetches and converts every sticker before it answers.
  const timeoutMs = FILE_UPLOAD_TIMEOUT_MS;
  return apiRequest<{ pack: StickerPack }>("/v1/stickers/import", { method: "POST", token, body, timeoutMs });
}

export function apiAddStickerPack(token: string, packId: string, { scope, spaceId }: StickerOwner) {
  const body = { pack_id: packId, scope, space_id: spaceId };
  return apiRequest<{ pack: StickerPack }>("/v1/stickers/packs", { method: "POST", token, body });
}

export function apiRemoveStickerPack(token: string, packId: string, { scope, spaceId }: StickerOwner) {
  const body = { pack_id: packId, scope, space_id: spaceId };
  return apiRequest("/v1/stickers/packs", { method: "DELETE", token, body });
}
