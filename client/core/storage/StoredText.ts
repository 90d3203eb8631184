import { readStored, writeStored } from "./webStorage.ts";

/** One on the device that other tabs may write too: this one takes away only what it has itself read or written. */
export class StoredText {
  readonly #key: string;
  #text: string | null;

  constructor(key: string) {
    this.#key = key;
    this.#text = readStored(key);
  }

  get text(): string | null {
    return this.#text;
  }

  /** Null takes it away. */
  write(text: string | null): void {
    if (text === this.#text) return;
    if (text !== null || readStored(this.#key) === this.#text) writeStored(this.#key, text);
    this.#text = text;
  }
}
