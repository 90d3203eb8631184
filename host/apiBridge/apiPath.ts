/** Null when the percent-encoding is broken. */
export function decodePath(url: URL): string | null {
  try {
    return decodeURIComponent(url.pathname);
  } catch {
    return null;
  }
}

export function isApiPath(path: string): boolean {
  return path === "/api" || path.startsWith("/api/");
}

/** The path is set, never resolved: resolving "/api//other.host/x" would send the user's token to that host. */
export function apiTarget(apiOrigin: string, path: string, query: string): URL {
  const target = new URL(apiOrigin);
  target.pathname = path.slice("/api".length);
  target.search = query;
  return target;
}
