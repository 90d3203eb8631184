const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

/** HTTPS, or plain HTTP that never leaves this machine. */
export function isSecureAddress({ protocol, hostname }: URL): boolean {
  return protocol === "https:" || (protocol === "http:" && LOOPBACK_HOSTS.includes(hostname));
}

/** The values in a link such as `velmo://pair#a=…&b=…`. Null unless it holds exactly these names, each once. */
export function readHandshakeLink<Name extends string>(
  link: string,
  target: string,
  names: readonly Name[],
): Record<Name, string> | null {
  const url = URL.parse(link);
  if (url?.protocol !== "velmo:" || url.host + url.pathname !== target) return null;
  if (url.username || url.password || url.search) return null;
  const fields = new URLSearchParams(url.hash.slice(1));
  if (fields.size !== names.length || !names.every((name) => fields.has(name))) return null;
  return Object.fromEntries(fields) as Record<Name, string>;
}
