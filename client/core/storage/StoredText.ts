import { readStored, writeStored } from "./webStorage.ts";

/** One on the device that other tabs may write too: this one takes away only what it has itself read or written. */
export class StoredText {
  readonly #key: string;
  #text: string | null;
  /** An older one, when a full storage has not taken the last. */
  #stored: string | null;

  constructor(key: string) {
    this.#key = key;
    this.#text = this.#stored = readStored(key);
  }

  get text(): string | null {
    return this.#text;
  }

  /** Null takes it away. */
  write(text: string | null): void {
    if (text === this.#text) return;
    this.#text = text;
    const isOwn = text !== null || readStored(this.#key) === this.#stored;
    if (isOwn && writeStored(this.#key, text)) this.#stored = text;
  }
}
