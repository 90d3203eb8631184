import type { FoundUser } from "../../records/search.ts";
import { personName } from "../../records/user.ts";

const LONGEST_EMAIL = 254;
const EMAIL = /^([\w.!#$%&'*+/=?^`{|}~-]+)@([^\s@]+\.[^\s@]+)$/;
const STRAY_DOT = /^\.|\.\.|\.$/;

export function participantName(user: FoundUser): string {
  return personName(user) || "Участник";
}

/** Whether the text is meant as addresses rather than as a name. */
export function looksLikeEmail(text: string): boolean {
  return /[@,;\n]/.test(text);
}

/** The address as the server keeps it, or nothing when it cannot be one. */
export function normalizeInviteeEmail(text: string): string | undefined {
  const address = text.trim().toLowerCase();
  const [, name = "", domain = ""] = EMAIL.exec(address) ?? [];
  if (!name || address.length > LONGEST_EMAIL || STRAY_DOT.test(name) || /[/\\:?#]/.test(domain)) return undefined;
  const host = URL.parse(`https://${domain}`)?.hostname;
  return host ? `${name}@${host}` : undefined;
}

/** Each good address once, and the rest as it was typed. */
export function parseEmailList(text: string): { valid: string[]; invalid: string[] } {
  const valid = new Set<string>();
  const invalid: string[] = [];
  for (const piece of text.split(/[\s,;]+/).filter(Boolean)) {
    const email = normalizeInviteeEmail(piece);
    if (email) valid.add(email);
    else invalid.push(piece);
  }
  return { valid: [...valid], invalid };
}
