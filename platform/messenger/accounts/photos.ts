import type { FileStore, UploadedFile } from "../fileStore.ts";
import { Refusal } from "../http/replies.ts";
import type { RequestBody } from "../http/requestBody.ts";
import type { HasPhoto, StoredFile } from "../organisation.ts";
import { pictureSize } from "../resources/attachments/pictureSize.ts";

export type PhotoOwnerKind = "users" | "spaces" | "conversations";

const PHOTO_TYPES = ["image/jpeg", "image/png", "image/gif", "image/webp"];
const MAX_PHOTO_BYTES = 5 * 1024 * 1024;
/** A small file can claim enough to freeze every page that shows it, and a moving one does so with each frame. */
const MAX_PHOTO_PIXELS = { still: 25_000_000, moving: 2_100_000 };
/** Stands near the start of every GIF, WebP and PNG that moves, whatever type it was sent as. */
const MOVING = /^GIF|ANIM|acTL/;

export function photoAddress(kind: PhotoOwnerKind, owner: HasPhoto): string {
  return owner.photo ? `/v1/${kind}/${owner.id}/photo?v=${owner.photoVersion}` : "";
}

export function setPhoto(owner: HasPhoto, photo: StoredFile | undefined): void {
  owner.photo = photo;
  owner.photoVersion += 1;
}

export function uploadedPhoto(files: FileStore, body: RequestBody): StoredFile {
  const [photo] = body.files("photo");
  if (!photo || !isSound(photo)) {
    throw new Refusal(400, "invalid_photo", "Выберите PNG, JPEG, GIF или WebP до 5 МБ и 25 мегапикселей.");
  }
  return files.store(photo);
}

function isSound({ type, bytes }: UploadedFile): boolean {
  const { width, height } = pictureSize(bytes) ?? { width: 0, height: 0 };
  const head = Buffer.from(bytes).toString("latin1", 0, 5000);
  const most = MAX_PHOTO_PIXELS[MOVING.test(head) ? "moving" : "still"];
  const isSmall = bytes.length <= MAX_PHOTO_BYTES && width * height <= most;
  return bytes.length > 0 && isSmall && PHOTO_TYPES.includes(type);
}
