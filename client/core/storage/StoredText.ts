import { readStored, storedKeys, typedKey, writeStored } from "./webStorage.ts";

/**
 * One on the device that other tabs may write too. This tab takes away only what it has itself read or written, and its
 * session storage has a copy: after a reload it finds its own again, whatever others have put there or taken away.
 */
export class StoredText {
  readonly #key: string;
  readonly #onGone: () => void;
  #text: string | null;
  /** Typed in this tab, not only found on the device. */
  #isOwn: boolean;
  /** An older one, when a full storage has not taken the last, and none when another tab's lies there. */
  #stored: string | null;

  /** `onGone`: another tab is done with the same text. */
  constructor(key: string, signal?: AbortSignal, onGone = () => {}) {
    this.#key = key;
    this.#onGone = onGone;
    const stored = readStored(key);
    const own = readOwn(key);
    this.#isOwn = own !== null;
    this.#text = own === null ? stored : own || null;
    this.#stored = this.#text === stored ? stored : null;
    globalThis.window?.addEventListener("storage", (event) => this.#follow(event), { signal });
  }

  /** The parsed value, or undefined when there is none or it is damaged. */
  get json(): unknown {
    try {
      return JSON.parse(this.#text ?? "");
    } catch {
      return undefined;
    }
  }

  /** Null takes it away. */
  write(text: string | null): void {
    if (text === this.#text) return;
    this.#text = text;
    this.#isOwn = true;
    const isLast = text !== null || readStored(this.#key) === this.#stored;
    if (isLast && writeStored(this.#key, text)) this.#stored = text;
    // Empty, it says that this tab is done, and that what still lies there is none of its own.
    writeOwn(this.#key, text ?? (readStored(this.#key) === null ? null : ""));
  }

  #follow({ key, oldValue, newValue }: StorageEvent): void {
    if (key !== this.#key || newValue !== null || this.#text === null) return;
    if (this.#isOwn && this.#text !== oldValue) {
      // What was typed here takes the place that the other's has left.
      if (writeStored(key, this.#text)) this.#stored = this.#text;
      return;
    }
    this.#text = this.#stored = null;
    writeOwn(key, null);
    this.#onGone();
  }
}

/** Of those that this tab would find. */
export function storedTextKeys(prefix: string): string[] {
  return [...new Set([...storedKeys(prefix), ...ownKeys().filter((key) => key.startsWith(prefix))])];
}

/** For one that nobody has open here: this tab's copy of it would bring the earlier text back. Null takes it away. */
export function changeStoredText(key: string, text: string | null): void {
  if (readOwn(key) === readStored(key)) writeOwn(key, null);
  writeStored(key, text);
}

/** A tab that was away while another signed somebody else in still has copies of who was here before. */
export function forgetCopiesOfOthers(userId: string): void {
  const [anybodys = ""] = typedKey("").split(":");
  for (const key of ownKeys()) {
    if (key.startsWith(anybodys) && !key.startsWith(typedKey(userId))) writeOwn(key, null);
  }
}

function ownKeys(): string[] {
  try {
    return Object.keys(sessionStorage);
  } catch {
    return [];
  }
}

function readOwn(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

function writeOwn(key: string, text: string | null): void {
  try {
    // First, because a full storage would keep the earlier one.
    sessionStorage.removeItem(key);
    if (text !== null) sessionStorage.setItem(key, text);
  } catch {
    // Then a reload finds what the tabs share.
  }
}
