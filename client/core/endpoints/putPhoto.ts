/*
 * Normalizes a profile photo and uploads it by PUT to the path given, loading the normalizing code
 * only when a photo is sent.
 */
import { apiRequest } from "../requests/apiRequest.ts";
import { FILE_UPLOAD_TIMEOUT_MS, formOf } from "./wire.ts";

export async function putPhoto<Reply>(path: string, token: string, file: File): Promise<Reply> {
  const { normalizeProfilePhoto } = await import("../media/profilePhoto.ts");
  const body = formOf({ photo: await normalizeProfilePhoto(file) });
  return apiRequest(path, { method: "PUT", token, body, timeoutMs: FILE_UPLOAD_TIMEOUT_MS });
}
