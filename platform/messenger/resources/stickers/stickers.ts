import { setTimeout as sleep } from "node:timers/promises";
import { buildLargeEmojiPacks } from "../../../../client/content/stickers/largeEmoji.ts";
import { parseStickerPackRef } from "../../../../client/content/stickers/packRules.ts";
import type { StickerPack, StickerScope } from "../../../../client/records/stickerPack.ts";
import { requireRight } from "../../chats/membership.ts";
import { Refusal, Reply } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace, User } from "../../organisation.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { ART_PACK_ID, BEASTS_PACK_ID, KNOWN_PACKS, pictureOf } from "./knownPacks.ts";

const LOOKUP_MS = 900;
const DOWNLOAD_MS = 2100;

/** The packs of people and of spaces. An import is played: it takes its time, and finds only our own packs. */
export function stickers(messenger: Messenger): void {
  const { organisation, settings } = messenger;
  /** Pack ids, newest first, by the id of a user or of a space. */
  const collections = messenger.keep(
    "stickerCollections",
    () =>
      new Map([
        [PEOPLE.pavel.id, [BEASTS_PACK_ID]],
        [BANK_SPACE_ID, [ART_PACK_ID]],
      ]),
  );
  const packIdsOf = (ownerId: string) => collections.get(ownerId) ?? [];
  const spacesOf = (user: User) => [...organisation.spaces.values()].filter(({ roles }) => roles.has(user.id));
  const pause = (ms: number) => sleep(ms * settings.answerPace, undefined, { ref: false });

  function memberSpace(user: User, spaceId: string): StoredSpace {
    const space = spacesOf(user).find(({ id }) => id === spaceId);
    if (!space) throw new Refusal(404, "space_not_found", "Пространство не найдено.");
    return space;
  }

  function ownerIdOf({ user, body }: SignedRequest): string {
    if (body.text("scope") !== "space") return user.id;
    const space = memberSpace(user, body.text("space_id"));
    requireRight(manages(user, space));
    return space.id;
  }

  function packRecord(user: User, pack: StickerPack): StickerPack {
    const space_ids = spacesOf(user).flatMap(({ id }) => (packIdsOf(id).includes(pack.id) ? id : []));
    const scopes: StickerScope[] = packIdsOf(user.id).includes(pack.id) ? ["user"] : [];
    return { ...pack, space_ids, scopes: space_ids.length > 0 ? [...scopes, "space"] : scopes };
  }

  function addPack(request: SignedRequest, pack: StickerPack) {
    const ownerId = ownerIdOf(request);
    collections.set(ownerId, [...new Set([pack.id, ...packIdsOf(ownerId)])]);
    return { pack: packRecord(request.user, pack) };
  }

  messenger.route("GET /v1/stickers/packs", ({ user, query }) => {
    // A guest of one chat of a space gets none of its packs.
    const here = spacesOf(user).filter(({ id }) => id === query.get("space_id"));
    const packIds = new Set([user, ...here].flatMap(({ id }) => packIdsOf(id)));
    return {
      packs: [...buildLargeEmojiPacks(), ...[...packIds].map((id) => packRecord(user, packById(id)))],
      manageable_spaces: spacesOf(user)
        .filter((space) => manages(user, space))
        .map(({ id, title }) => ({ id, title })),
    };
  });

  messenger.route("POST /v1/stickers/packs", (request) => addPack(request, packById(request.body.text("pack_id"))));

  messenger.route("DELETE /v1/stickers/packs", (request) => {
    const ownerId = ownerIdOf(request);
    const kept = packIdsOf(ownerId).filter((id) => id !== request.body.text("pack_id"));
    collections.set(ownerId, kept);
  });

  messenger.route("POST /v1/stickers/import", async (request) => {
    ownerIdOf(request);
    const ref = parseStickerPackRef(request.body.text("pack_ref"));
    if (!/^\w{1,64}$/.test(ref)) {
      throw new Refusal(400, "invalid_pack_ref", "Это не похоже на ссылку или короткое имя стикерпака.");
    }
    await pause(LOOKUP_MS);
    if (ref.endsWith("_tgs")) throw new Refusal(422, "sticker_normalizer_required", "Пак нужно преобразовать.");
    const pack = KNOWN_PACKS.find(({ source_pack_ref }) => source_pack_ref === ref);
    if (!pack) throw packNotFound();
    await pause(DOWNLOAD_MS);
    return addPack(request, pack);
  });

  messenger.route("GET /v1/stickers/:id/asset", ({ param }) => {
    const headers = { "Content-Type": "image/svg+xml", "Cache-Control": "private, max-age=3600" };
    return new Reply(200, headers, pictureOf(param("id")));
  });
}

function manages(user: User, { roles }: StoredSpace): boolean {
  return roles.get(user.id) !== "member";
}

function packById(id: string): StickerPack {
  const pack = KNOWN_PACKS.find((known) => known.id === id);
  if (!pack) throw packNotFound();
  return pack;
}

function packNotFound(): Refusal {
  return new Refusal(404, "sticker_pack_not_found", "Стикерпак не найден. Проверьте ссылку.");
}
