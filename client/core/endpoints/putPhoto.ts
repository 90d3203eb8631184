import { apiRequest } from "../requests/apiRequest.ts";
import { formOf } from "./wire.ts";

export async function putPhoto<Reply>(path: string, token: string, file: File): Promise<Reply> {
  const { normalizeProfilePhoto } = await import("../media/profilePhoto.ts");
  return apiRequest(path, { method: "PUT", token, body: formOf({ photo: await normalizeProfilePhoto(file) }) });
}
