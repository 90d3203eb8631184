const SERVER_RETURN = "velmo:server-return";

/** When to try again what could not be loaded. A server behind a VPN comes back without the browser's "online". */
export function onServerReturn(retry: () => void): () => void {
  const stop = new AbortController();
  for (const name of ["online", SERVER_RETURN]) window.addEventListener(name, retry, { signal: stop.signal });
  return () => stop.abort();
}

export function announceServerReturn(): void {
  window.dispatchEvent(new Event(SERVER_RETURN));
}
