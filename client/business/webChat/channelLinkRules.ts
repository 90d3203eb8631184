import { asRecord, trimmedText } from "../../../shared/untrusted.ts";

export interface ChannelLink {
  readonly label: string;
  readonly kind: ChannelLinkKind;
  readonly url: string;
}

export type ChannelLinkKind = keyof typeof KINDS;

interface KindRule {
  readonly label: string;
  readonly example: string;
  readonly pattern: RegExp;
  readonly hint: string;
}

const KINDS = {
  telegram: {
    label: "Telegram",
    example: "https://t.me/example",
    pattern: /^https:\/\/t\.me\/[\w/?=&.-]+$/i,
    hint: "Для Telegram укажите ссылку вида https://t.me/...",
  },
  max: {
    label: "MAX",
    example: "https://max.ru/example",
    pattern: /^(https:\/\/max\.ru\/|max:\/\/)\S+$/i,
    hint: "Для MAX укажите ссылку вида https://max.ru/... или max://...",
  },
  velmo: {
    label: "Велмо",
    example: "https://velmo.example/public/spaces/example",
    pattern: /^(https|velmo):\/\/\S+$/i,
    hint: "Для Велмо укажите https-ссылку или velmo:// deep link.",
  },
  email: {
    label: "Email",
    example: "mailto:help@example.ru",
    pattern: /^mailto:[^@\s]+@[^@\s]+\.[^@\s]+$/i,
    hint: "Для Email укажите ссылку вида mailto:help@example.ru.",
  },
  phone: {
    label: "Телефон",
    example: "tel:+79990000000",
    pattern: /^tel:\+?[\d().\s-]{5,}$/i,
    hint: "Для телефона укажите ссылку вида tel:+79990000000.",
  },
  custom: {
    label: "Другая ссылка",
    example: "https://example.ru",
    pattern: /^(https?:\/\/|mailto:|tel:)/i,
    hint: "Ссылка канала должна быть http(s), mailto: или tel:.",
  },
} satisfies Record<string, KindRule>;

export const CHANNEL_LINK_KINDS = Object.keys(KINDS) as ChannelLinkKind[];
export const MOST_CHANNEL_LINKS = 8;
/** Between the parts of a link that is written as one line, so a name may not hold it. */
export const PART_SIGN = "|";

export function channelLinkRule(kind: ChannelLinkKind): KindRule {
  return KINDS[kind];
}

export function normalizeChannelLinkKind(text: string): ChannelLinkKind {
  const wanted = text.trim().toLowerCase();
  return CHANNEL_LINK_KINDS.find((kind) => kind === wanted) ?? "custom";
}

/** The stored links. A text that was never a list of links, and does not read as lines of them, stays a text. */
export function readChannelLinks(stored: string): readonly ChannelLink[] | string {
  const list = parseList(stored);
  if (!list) return parseChannelLinkRows(stored) ?? stored;
  return list.map(asRecord).map(({ label, kind, url }) => ({
    label: trimmedText(label).replaceAll(PART_SIGN, " "),
    kind: normalizeChannelLinkKind(trimmedText(kind)),
    url: trimmedText(url),
  }));
}

/** Lines of "name | kind | address"; undefined when one of them is something else. */
export function parseChannelLinkRows(text: string): ChannelLink[] | undefined {
  const lines = text.split("\n").filter((line) => line.trim());
  const rows = lines.map((line) => line.split(PART_SIGN).map((part) => part.trim()));
  if (rows.some((parts) => parts.length < 2)) return undefined;
  return rows.map((parts) => ({
    label: parts[0] ?? "",
    kind: parts.length > 2 ? normalizeChannelLinkKind(parts[1] ?? "") : "custom",
    url: parts.at(-1) ?? "",
  }));
}

/** Empty without links. Throws what the user has to mend. */
export function serializeChannelLinks(links: readonly ChannelLink[] | string): string {
  const rows = typeof links === "string" ? parseChannelLinkRows(links) : links;
  if (!rows) throw new Error("Ссылки на каналы задаются в формате: название | тип | ссылка");
  if (rows.length > MOST_CHANNEL_LINKS) throw new Error("Можно добавить не больше 8 ссылок на каналы");
  const trimmed = rows.map(({ label, kind, url }) => ({ label: label.trim(), kind, url: url.trim() }));
  for (const { label, kind, url } of trimmed) {
    if (!label) throw new Error("Укажите название для каждой ссылки на канал");
    if (!KINDS[kind].pattern.test(url)) throw new Error(KINDS[kind].hint);
  }
  return trimmed.length > 0 ? JSON.stringify(trimmed) : "";
}

function parseList(text: string): unknown[] | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
