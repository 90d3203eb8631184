import type { EmbedOrigin } from "../../records/space.ts";

const LOCAL_HOSTS = ["localhost", "127.0.0.1"];

/** A bare origin, with at most one slash after it. Without encryption only on this machine. */
export function isExactEmbedOrigin(text: string): boolean {
  const typed = text.trim();
  const address = URL.parse(typed);
  if (!address || address.href !== `${address.origin}/` || /[?#]/.test(typed)) return false;
  return address.protocol === "https:" || (address.protocol === "http:" && LOCAL_HOSTS.includes(address.hostname));
}

export function embedPageUrl(appUrl: string, spaceId: string): string {
  return `${appUrl}/embed?space_id=${encodeURIComponent(spaceId)}`;
}

/** With the answer in its place, in the order of the origins. */
export function withOrigin(origins: readonly EmbedOrigin[], added: EmbedOrigin): EmbedOrigin[] {
  return [...origins.filter(({ id }) => id !== added.id), added].toSorted((one, other) =>
    one.origin.localeCompare(other.origin),
  );
}
