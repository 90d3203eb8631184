const listeners = new Set<(sessionId?: string) => void>();

export function subscribeWhiteboardUpdates(listener: (sessionId?: string) => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The sheet of this meeting has changed on the server; without an id, any may have. */
export function notifyWhiteboardUpdated(sessionId?: string): void {
  for (const listener of listeners) listener(sessionId);
}
