/** Names a create operation, so that the server can tell a repetition from a second one. */
export function newClientRequestId(): string {
  // Pages served over plain HTTP have no `randomUUID`.
  return globalThis.crypto?.randomUUID?.() ?? `request-${Date.now().toString(36)}-${randomDigits()}-${randomDigits()}`;
}

function randomDigits(): string {
  return Math.random().toString(36).slice(2);
}
