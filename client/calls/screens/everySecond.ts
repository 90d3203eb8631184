const clocks = new Set<() => void>();
let ticker: ReturnType<typeof setInterval> | undefined;

/** Starts at once. All clocks share one timer, so they turn together and in one frame. Returns the end of it. */
export function everySecond(write: () => void): () => void {
  write();
  if (clocks.size === 0) ticker = setInterval(() => clocks.forEach((clock) => clock()), 1000);
  clocks.add(write);
  return () => {
    clocks.delete(write);
    if (clocks.size === 0) clearInterval(ticker);
  };
}
