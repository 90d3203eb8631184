const MAX_LENGTH = 6000;

export function base64UrlEncode(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replace(/=+$/, "");
}

export function decode64(text: unknown): Uint8Array<ArrayBuffer> {
  if (typeof text !== "string" || text.length > MAX_LENGTH || !/^[\w-]+$/.test(text))
    throw new Error("invalid encoding");
  return Uint8Array.from(atob(text.replaceAll("-", "+").replaceAll("_", "/")), (sign) => sign.charCodeAt(0));
}
