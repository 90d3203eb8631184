/** The desktop's pages reach everything through one address, and the browser opens six connections to it. */
const TRANSFERS_AT_ONCE = 4;

const waiting = new Set<() => void>();
let free = TRANSFERS_AT_ONCE;

/**
 * For what may hold its connection for minutes, upload or download. A transfer must not start another one and wait
 * for it: the two could wait for each other.
 */
export async function inTransferPlace<Result>(
  transfer: () => Promise<Result>,
  signal?: AbortSignal | null,
): Promise<Result> {
  signal?.throwIfAborted();
  if (free > 0) free -= 1;
  else await nextPlace(signal);
  try {
    return await transfer();
  } finally {
    const [next] = waiting;
    if (next) next();
    else free += 1;
  }
}

function nextPlace(signal: AbortSignal | null | undefined): Promise<void> {
  return new Promise((resolve, reject) => {
    const take = () => {
      waiting.delete(take);
      resolve();
    };
    waiting.add(take);
    signal?.addEventListener("abort", () => waiting.delete(take) && reject(signal.reason as Error));
  });
}
