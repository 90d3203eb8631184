// Readers for values whose shape nobody has checked yet: arguments of a page, parsed files, replies of a server.

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The value itself when it is a record, else an empty one. */
export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function asText(value: unknown): string {
  return typeof value === "string" ? value : "";
}

export function trimmedText(value: unknown): string {
  return asText(value).trim();
}

export function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

export function isInteger(value: unknown): value is number {
  return Number.isInteger(value);
}

export function isOneOf<const Member>(members: readonly Member[], value: unknown): value is Member {
  return members.includes(value as Member);
}

export function clamp(value: number, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, value));
}

/** The message of whatever was thrown. */
export function messageOf(error: unknown): string {
  return typeof error === "string" ? error : asText(asRecord(error).message);
}

export function isLowerCaseUuid(value: unknown): value is string {
  return typeof value === "string" && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(value);
}
