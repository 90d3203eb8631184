// Chromium serves no scheme of ours, so `app://renderer` is `https://renderer.app.localhost` to it.
// A partition has a site of its own (`renderer.app--name.localhost`), and with it its own storage and process.

const STAND_IN_ORIGIN = /^https:\/\/([^./]+)\.([a-z]+)(?:--[a-z\d-]+)?\.localhost(?=[/?#]|$)/;

const ownSchemes = new Set<string>();

export const protocol = {
  registerSchemesAsPrivileged(schemes: { scheme: string }[]): void {
    for (const { scheme } of schemes) ownSchemes.add(scheme);
  },
};

export function toChromiumUrl(url: string, partition: string): string {
  const suffix = partition && `--${partition.toLowerCase().replace(/[^a-z\d]/g, "-")}`;
  return url.replace(/^([a-z]+):\/\/([^/?#]+)/, (origin, scheme: string, host: string) =>
    ownSchemes.has(scheme) ? `https://${host}.${scheme}${suffix}.localhost` : origin,
  );
}

export function toHostUrl(url: string): string {
  return url.replace(STAND_IN_ORIGIN, "$2://$1");
}

/** `URL.origin` is "null" for a scheme that Node does not know. */
export function originOf(address: string): string {
  const url = URL.parse(address);
  return url?.host ? `${url.protocol}//${url.host}` : "";
}

export function isLoopback(address: string): boolean {
  return /^(localhost|\[::1\]|127(\.\d+){3})$/.test(URL.parse(address)?.hostname ?? "");
}
