import { convertHeicToJpeg } from "./heic.ts";

export const PROFILE_PHOTO_TYPES = "image/png,image/jpeg,image/gif,image/webp,image/heic,image/heif,.heic,.heif";
export const MAX_PHOTO_BYTES = 5 * 1024 * 1024;

const TYPE_BY_EXTENSION = new Map([
  [".gif", "image/gif"],
  [".jpeg", "image/jpeg"],
  [".jpg", "image/jpeg"],
  [".png", "image/png"],
  [".webp", "image/webp"],
]);

/** The photo of a person, a group, a space or a bridge, in a form that the server accepts. */
export async function normalizeProfilePhoto(picked: File): Promise<File> {
  const file = await convertHeicToJpeg(picked);
  const type = photoType(file);
  if (!type) throw new Error("Поддерживаются JPEG, PNG, GIF, WebP, HEIC и HEIF.");
  if (file.size > MAX_PHOTO_BYTES) throw new Error("Фото после обработки должно быть меньше 5 МБ.");
  return file.type === type ? file : new File([file], file.name, { type, lastModified: file.lastModified });
}

function photoType({ name, type }: File): string | undefined {
  const ownType = type.trim().toLowerCase();
  if ([...TYPE_BY_EXTENSION.values()].includes(ownType)) return ownType;
  return TYPE_BY_EXTENSION.get(name.slice(name.lastIndexOf(".")).trim().toLowerCase());
}
