/*
 * Serves the photo of a user, a space or a conversation through one public route per kind; the
 * kind is both the path segment and the name of the collection searched.
 */
import type { PhotoOwnerKind } from "../../accounts/photos.ts";
import { fileReply } from "../../http/fileReply.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";

const KINDS: PhotoOwnerKind[] = ["users", "spaces", "conversations"];

/** Avatars need no token: some screens show them by their bare address. */
export function photos(messenger: Messenger): void {
  for (const kind of KINDS) {
    messenger.publicRoute(`GET /v1/${kind}/:id/photo`, ({ param }) => {
      // An unknown owner and an owner without a photo give the same 404.
      const photo = messenger.organisation[kind].get(param("id"))?.photo;
      if (!photo) throw new Refusal(404, "photo_not_found", "Фото не найдено.");
      return fileReply(messenger.files, photo);
    });
  }
}
