import { SsoError } from "./ssoError.ts";

const DOMAIN_LABEL = /^[a-z\d]([a-z\d-]{0,61}[a-z\d])?$/;

/** Lower-cases the domain only: whether case matters before the at sign is the mail server's business. */
export function normalizeWorkEmail(text: string): string {
  const address = text.trim();
  const [name, typedDomain = "", ...rest] = address.split("@");
  const domain = typedDomain.toLowerCase();
  const isPlain = new TextEncoder().encode(address).length <= 320 && !/[\s\x00-\x1f\x7f<>(),;:"\\]/.test(address);
  const isDomain = domain.length <= 253 && domain.split(".").every((label) => DOMAIN_LABEL.test(label));
  if (!isPlain || !name || rest.length > 0 || !isDomain) {
    throw new SsoError("Введите рабочий email, например name@company.example.");
  }
  return `${name}@${domain}`;
}
