export function errorNameOf(value: unknown): string {
  return textField(value, "name") || "UnknownError";
}

export function errorMessageOf(value: unknown, fallback = ""): string {
  return (typeof value === "string" ? value : textField(value, "message")) || fallback;
}

export function abortError(message: string): DOMException {
  return new DOMException(message, "AbortError");
}

export function isAbortError(error: unknown): boolean {
  return errorNameOf(error) === "AbortError";
}

/** The site may capture, and its browser may not. Chromium tells it only by this wording. */
export function isRefusedBySystem(error: unknown): boolean {
  return /denied by system/i.test(errorMessageOf(error));
}

/** Worded as the media library words it, since the same rules match both. */
export const ENGINE_NOT_CONNECTED = "publishing rejected as engine not connected within timeout";

export function isEngineTimeout(error: unknown): boolean {
  return /engine not connected within timeout/i.test(errorMessageOf(error));
}

/** Signalling worked, but no media connection came about. */
export function isEngineFailure(error: unknown): boolean {
  return isEngineTimeout(error) || /could not establish pc connection/i.test(errorMessageOf(error));
}

function textField(value: unknown, field: string): string {
  const text: unknown = typeof value === "object" && value !== null ? Reflect.get(value, field) : undefined;
  return typeof text === "string" ? text : "";
}
