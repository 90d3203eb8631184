export type JsonRecord = Record<string, unknown>;

/** The server leaves flags out when they are off. */
export function isTrue(value: unknown): boolean {
  return value === true;
}
