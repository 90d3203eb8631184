export interface KeyedSerialQueue {
  /** Tasks of one key run in the order of the calls. A failure does not hold up the next. */
  run<Result>(key: string, task: () => Promise<Result>): Promise<Result>;
}

export function createKeyedSerialQueue(): KeyedSerialQueue {
  const tails = new Map<string, Promise<void>>();
  return {
    async run(key, task) {
      const previous = tails.get(key);
      const { promise: tail, resolve: release } = Promise.withResolvers<void>();
      tails.set(key, tail);
      try {
        if (previous) await previous;
        return await task();
      } finally {
        if (tails.get(key) === tail) tails.delete(key);
        release();
      }
    },
  };
}

const pageQueue = createKeyedSerialQueue();

export function serializeByKey<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
  return pageQueue.run(key, task);
}
