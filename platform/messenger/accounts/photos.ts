import type { FileStore } from "../fileStore.ts";
import { Refusal } from "../http/replies.ts";
import type { RequestBody } from "../http/requestBody.ts";
import type { HasPhoto, StoredFile } from "../organisation.ts";

export type PhotoOwnerKind = "users" | "spaces" | "conversations";

const PHOTO_TYPES = ["image/jpeg", "image/png", "image/gif", "image/webp"];
const MAX_PHOTO_BYTES = 5 * 1024 * 1024;

export function photoAddress(kind: PhotoOwnerKind, owner: HasPhoto): string {
  return owner.photo ? `/v1/${kind}/${owner.id}/photo?v=${owner.photoVersion}` : "";
}

export function setPhoto(owner: HasPhoto, photo: StoredFile | undefined): void {
  owner.photo = photo;
  owner.photoVersion += 1;
}

export function uploadedPhoto(files: FileStore, body: RequestBody): StoredFile {
  const [photo] = body.files("photo");
  if (!photo?.bytes.length || photo.bytes.length > MAX_PHOTO_BYTES || !PHOTO_TYPES.includes(photo.type)) {
    throw new Refusal(400, "invalid_photo", "Выберите PNG, JPEG, GIF или WebP размером до 5 МБ.");
  }
  return files.store(photo);
}
