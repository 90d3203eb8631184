const LIMIT = 200;

/** The newest 200 ids of something that must not be handled twice. */
export class RecentIds {
  readonly #ids = new Set<string>();
  #last = "";

  get last(): string {
    return this.#last;
  }

  has(id: string): boolean {
    return this.#ids.has(id);
  }

  /** An empty id names nothing and is not kept. */
  remember(id: string): void {
    if (!id) return;
    this.#last = id;
    this.#ids.delete(id);
    this.#ids.add(id);
    for (const oldest of this.#ids) {
      if (this.#ids.size <= LIMIT) break;
      this.#ids.delete(oldest);
    }
  }
}
