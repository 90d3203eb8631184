/** By then a start has all that it needs, and the network is free for what can wait. */
export const START_MS = 10_000;
