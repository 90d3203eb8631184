/** The page inside another site's frame: the application is the same, and tells that site how it is doing. */
export function isEmbedMode(path = location.pathname): boolean {
  return path === "/embed";
}

export function applyEmbedDocumentClasses(on: boolean, rootElement: Element): void {
  applyDocumentClasses("velmoEmbed", on, rootElement);
}

/** For the styles of a page that fills the window in a way of its own. */
export function applyDocumentClasses(page: string, on: boolean, rootElement: Element): void {
  document.documentElement.classList.toggle(`${page}Document`, on);
  document.body.classList.toggle(`${page}Body`, on);
  rootElement.classList.toggle(`${page}Root`, on);
}

export function startEmbedMessaging(): void {
  if (!isEmbedMode()) return;
  for (const failure of ["error", "unhandledrejection"]) {
    window.addEventListener(failure, () => postToEmbedParent({ type: "velmo:error" }));
  }
  setTimeout(() => postToEmbedParent({ type: "velmo:ready" }));
}

function postToEmbedParent(message: { type: "velmo:ready" | "velmo:error" }): void {
  if (window.parent === window) return;
  const origin = location.ancestorOrigins?.[0] ?? URL.parse(document.referrer)?.origin;
  if (origin && origin !== "null") window.parent.postMessage(message, origin);
}
