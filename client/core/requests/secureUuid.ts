/** Never made from anything but secure random bytes. */
export function secureUuid(): string {
  // A page served over plain HTTP has random bytes, but no `randomUUID`.
  const source: Partial<Crypto> | undefined = globalThis.crypto;
  if (source?.randomUUID) return source.randomUUID();
  if (!source?.getRandomValues) {
    throw new Error("Недоступен безопасный генератор идентификатора устройства. Обновите приложение или браузер.");
  }
  const hex = Array.from(source.getRandomValues(new Uint8Array(16)), (byte, index) => {
    const marked = index === 6 ? (byte & 0x0f) | 0x40 : index === 8 ? (byte & 0x3f) | 0x80 : byte;
    return marked.toString(16).padStart(2, "0");
  }).join("");
  return hex.replace(/(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}
