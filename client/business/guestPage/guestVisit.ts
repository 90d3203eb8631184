import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";

const PAGE_PATH = "/public/spaces/";
const VISITOR_KEY = "velmo_public_service_visitor:";
const TYPED_KEY = "velmo_public_service_typed:";

export interface GuestTexts {
  /** The chosen line. Empty for the first. */
  readonly lineId: string;
  readonly name: string;
  readonly message: string;
}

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

/** A reload, or a look at another page, must not cost what was typed. It goes with the tab. */
export function keepGuestTexts(spaceId: string, typed: GuestTexts): void {
  try {
    sessionStorage.setItem(TYPED_KEY + spaceId, JSON.stringify(typed));
  } catch (error) {
    console.warn("[guest] the text would not outlive a reload", error);
  }
}

export function keptGuestTexts(spaceId: string): GuestTexts {
  const blank = { lineId: "", name: "", message: "" };
  try {
    return { ...blank, ...(JSON.parse(sessionStorage.getItem(TYPED_KEY + spaceId) ?? "{}") as Partial<GuestTexts>) };
  } catch {
    return blank;
  }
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
