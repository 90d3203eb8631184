export type JsonRecord = Record<string, unknown>;

export function isRecord(value: unknown): value is JsonRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The server leaves flags out when they are off. */
export function isTrue(value: unknown): boolean {
  return value === true;
}
