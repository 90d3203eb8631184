/**
 * Turns values into JSON text and back by way of a packed form, in which an array is never data
 * itself but a pair of a kind and its content. Packing and unpacking recurse in step, so a kind
 * that one of them writes needs its branch in the other. The record is what remains when no other
 * kind matches.
 */
export type Wire = ReturnType<typeof createWire>;

/** JSON that also carries bytes, dates, `undefined` and odd numbers. Its source runs in pages, so it stands alone. */
export function createWire() {
  type Packed = string | number | boolean | null | [kind: string, content?: unknown];

  function pack(value: unknown): Packed {
    if (value === undefined) return ["undefined"];
    // JSON would write NaN and the infinities as null, so they travel as text: NaN becomes
    // ["number","NaN"], which Number turns back into NaN.
    if (typeof value === "number" && !Number.isFinite(value)) return ["number", String(value)];
    if (typeof value === "function" || typeof value === "symbol") throw new Error("An object could not be cloned.");
    if (typeof value !== "object" || value === null) return value as Packed;
    if (value instanceof Date) return ["date", value.getTime()];
    if (value instanceof ArrayBuffer) return ["buffer", toBase64(new Uint8Array(value))];
    if (value instanceof Uint8Array) return ["bytes", toBase64(value)];
    // Even a plain list is tagged, since unpack takes a bare array for a pair: [1, undefined]
    // becomes ["list",[1,["undefined"]]].
    if (Array.isArray(value)) return ["list", value.map(pack)];
    return ["record", Object.entries(value).map(([key, member]) => [key, pack(member)])];
  }

  function unpack(packed: Packed): unknown {
    if (!Array.isArray(packed)) return packed;
    const [kind, content] = packed;
    if (kind === "undefined") return undefined;
    if (kind === "number") return Number(content);
    if (kind === "date") return new Date(content as number);
    if (kind === "buffer") return fromBase64(content as string).buffer;
    if (kind === "bytes") return fromBase64(content as string);
    if (kind === "list") return (content as Packed[]).map(unpack);
    return Object.fromEntries((content as [string, Packed][]).map(([key, member]) => [key, unpack(member)]));
  }

  function toBase64(bytes: Uint8Array): string {
    let text = "";
    // The bytes are spread into arguments, and engines limit how many a call may take, so 20000
    // bytes go in slices of 8192, 8192 and 3616.
    for (let start = 0; start < bytes.length; start += 8192) {
      text += String.fromCharCode(...bytes.subarray(start, start + 8192));
    }
    return btoa(text);
  }

  function fromBase64(base64: string): Uint8Array {
    const text = atob(base64);
    return new Uint8Array(text.length).map((_, index) => text.charCodeAt(index));
  }

  return {
    encode: (value: unknown) => JSON.stringify(pack(value)),
    decode: <Value>(text: string) => unpack(JSON.parse(text)) as Value,
  };
}
