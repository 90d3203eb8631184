/** Does one thing after another, in the order in which they came. */
export class OrderedWork {
  readonly #limit: number;
  #waiting = 0;
  #last: Promise<unknown> = Promise.resolve();

  constructor(limit: number) {
    this.#limit = limit;
  }

  get isFull(): boolean {
    return this.#waiting >= this.#limit;
  }

  /** Settles once it has been done. It must not fail. */
  async add(work: () => Promise<void>): Promise<void> {
    this.#waiting++;
    const done = this.#last.then(work);
    this.#last = done;
    await done;
    this.#waiting--;
  }
}
