import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";

const PAGE_PATH = "/public/spaces/";
const VISITOR_KEY = "velmo_public_service_visitor:";

/** Empty for another page, and for a segment that is no valid percent-encoding. */
export function publicServiceSpaceIdFromPath(path: string): string {
  if (!path.startsWith(PAGE_PATH)) return "";
  const [segment = ""] = path.slice(PAGE_PATH.length).split("/", 1);
  try {
    return decodeURIComponent(segment);
  } catch {
    return "";
  }
}

/** By it the space knows a guest again. It is made with the first message, and differs from space to space. */
export function guestVisitorId(spaceId: string, storage: Storage = localStorage): string {
  const key = VISITOR_KEY + spaceId;
  const held = storage.getItem(key);
  if (held) return held;
  const id = newVisitorId();
  storage.setItem(key, id);
  return id;
}

export function publicServiceErrorText(error: unknown): string {
  if (hasErrorStatus(error, 403)) return "Публичный профиль клиентского сервиса пока недоступен.";
  if (hasErrorStatus(error, 404)) return "Такой публичный профиль не найден.";
  return "Публичный профиль клиентского сервиса сейчас недоступен.";
}

function newVisitorId(): string {
  // Pages served over plain HTTP have no `randomUUID`.
  if (crypto.randomUUID) return crypto.randomUUID();
  return `guest-${Date.now()}-${Array.from(crypto.getRandomValues(new Uint8Array(16)), hexadecimal).join("")}`;
}

function hexadecimal(byte: number): string {
  return byte.toString(16).padStart(2, "0");
}
