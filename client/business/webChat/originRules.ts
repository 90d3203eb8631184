export interface AllowedOrigins {
  /** As they are saved: each once, "*" included. */
  readonly origins: readonly string[];
  readonly invalid: readonly string[];
  readonly messages: readonly string[];
  readonly isAcceptable: boolean;
}

export const ANY_ORIGIN = "*";

const MOST_ITEMS = 24;
const LOCAL_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

/** For the lists that are typed as one text. */
export function splitListInput(text: string): string[] {
  return listItems(text).slice(0, MOST_ITEMS);
}

export function joinListInput(text: string): string {
  return listItems(text).join(",");
}

export function isLocalDevelopmentHost(hostname: string): boolean {
  return LOCAL_HOSTS.includes(hostname);
}

/** The origin that the text names, and nothing beside it: no path, no query, no password. */
export function normalizeExactOrigin(text: string): string | undefined {
  const address = URL.parse(text.replace(/\/+$/, ""));
  if (!address || !/^https?:$/.test(address.protocol) || text.includes("?") || text.includes("#")) return undefined;
  // What else an address may hold makes it longer than its origin.
  return address.href === `${address.origin}/` ? address.origin : undefined;
}

export function validateAllowedOrigins(text: string, isLocal = false): AllowedOrigins {
  const items = splitListInput(text);
  const invalid = items.filter((item) => item !== ANY_ORIGIN && !normalizeExactOrigin(item));
  const valid = items.flatMap((item) => (item === ANY_ORIGIN ? item : (normalizeExactOrigin(item) ?? [])));
  const origins = [...new Set(valid)];
  const messages: string[] = [];
  if (items.length === 0) messages.push("Укажите origin сайта, например https://example.ru.");
  if (invalid.length > 0) {
    messages.push(`Некорректный origin: ${invalid.join(", ")}. Нужен только протокол и домен, без пути и query.`);
  }
  if (origins.includes(ANY_ORIGIN)) {
    messages.push(
      isLocal
        ? "Wildcard * допустим для локальной разработки, но для сайта лучше указать точные origins."
        : "Wildcard * разрешит встраивание с любого сайта. Для production укажите точные origins.",
    );
    if (origins.length > 1) messages.push("Если указан *, остальные origins не ограничивают доступ.");
  }
  return { origins, invalid, messages, isAcceptable: invalid.length === 0 && origins.length > 0 };
}

export function allowedOriginsSummary(text: string): string {
  const items = splitListInput(text);
  if (items.includes(ANY_ORIGIN)) return "любой origin";
  if (items.length === 0) return "не заданы";
  return items.length <= 2 ? items.join(", ") : `${items.slice(0, 2).join(", ")} +${items.length - 2}`;
}

function listItems(text: string): string[] {
  return text
    .split(/[,\n]/)
    .map((item) => item.trim().replace(/\/+$/, ""))
    .filter(Boolean);
}
