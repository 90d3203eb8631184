import { trimmedText } from "../../shared/untrusted.ts";

/** Fixed by the host, never by a page. */
export interface BuildPolicy {
  isPackaged: boolean;
}

/** The origin of an address as a user typed it. Plain HTTP is for a developer's own machine only. */
export function normalizeOrigin(input: unknown, policy: BuildPolicy): string {
  const text = trimmedText(input);
  const hasScheme = text.includes("://");
  const url = URL.parse(hasScheme ? text : `https://${text}`);
  if (!url || text.length > 2048 || /^\/|[\s\\]/.test(text)) throw new Error("Введите HTTPS-адрес сервера.");

  const address = !hasScheme && allowsPlainHttp(url, policy) ? new URL(`http://${text}`) : url;
  const isBare = !address.username && !address.password && address.pathname === "/" && !address.search && !address.hash;
  if (!isBare || !isSecureAddress(address, policy)) {
    throw new Error("Введите HTTPS-адрес без пути, параметров и пароля.");
  }
  return address.origin;
}

export function isSecureAddress(url: URL, policy: BuildPolicy): boolean {
  return url.protocol === "https:" || (url.protocol === "http:" && allowsPlainHttp(url, policy));
}

function allowsPlainHttp(url: URL, policy: BuildPolicy): boolean {
  return !policy.isPackaged && isLoopbackHost(url.hostname);
}

export function isLoopbackHost(hostname: string): boolean {
  return hostname === "localhost" || hostname === "[::1]" || /^127(\.\d+){3}$/.test(hostname);
}
