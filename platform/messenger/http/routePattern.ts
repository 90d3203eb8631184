/**
 * Compiles a route pattern once into an anchored regular expression with a named group per
 * parameter, and returns a function that tests requests against it.
 */
export type RouteMatcher = (method: string, path: string) => Record<string, string> | undefined;

/** `"GET /v1/conversations/:id"` matches by method and path and gives the named segments; `"*"` matches all. */
export function routeMatcher(pattern: string): RouteMatcher {
  if (pattern === "*") return () => ({});
  const [wantedMethod, wantedPath] = pattern.split(" ");
  if (!wantedPath?.startsWith("/")) throw new Error(`A route looks like "GET /v1/spaces", not "${pattern}"`);
  const segments = wantedPath
    .split("/")
    .map((segment) => (segment.startsWith(":") ? `(?<${segment.slice(1)}>[^/]+)` : RegExp.escape(segment)));
  const expression = new RegExp(`^${segments.join("/")}$`);
  return (method, path) => {
    const match = method === wantedMethod ? expression.exec(path) : null;
    // Without parameters the result is `{}`, which is truthy, so a match stays distinct from
    // undefined.
    return match ? { ...match.groups } : undefined;
  };
}
