/** A position at the very end would show a finished video. */
const END_MARGIN_S = 0.05;

export function decodeBase64UrlText(value: string | null, fallback: string): string {
  const encoded = value?.trim();
  if (!encoded) return fallback;
  try {
    const bytes = atob(encoded.replaceAll("-", "+").replaceAll("_", "/"));
    return new TextDecoder("utf-8", { fatal: true }).decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)));
  } catch {
    return fallback;
  }
}

export function resumePosition(wanted: number, duration: number): number {
  return duration > 0 ? Math.max(0, Math.min(wanted, duration - END_MARGIN_S)) : wanted;
}
