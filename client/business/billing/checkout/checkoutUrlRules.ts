export interface CheckoutForm {
  /** Null when the address is not one of the web: a form sent there could run a script as this page. */
  readonly action: string | null;
  readonly fields: readonly (readonly [name: string, value: string])[];
}

/** The payment's fields come in the query of the address, and are posted as a form. */
export function splitCheckoutUrl(address: string): CheckoutForm {
  const url = URL.parse(address);
  if (!url || !/^https?:$/.test(url.protocol)) return { action: null, fields: [] };
  const fields = [...url.searchParams];
  url.search = "";
  return { action: url.href, fields };
}

/** The payment frame tells how it went. What anybody else says changes nothing. */
export function isPaymentNews(
  { data, source, origin }: Pick<MessageEvent<unknown>, "data" | "source" | "origin">,
  frame: Window | null | undefined,
  acceptedOrigins: readonly (string | undefined)[],
): boolean {
  const type = typeof data === "object" && data !== null && "type" in data ? data.type : undefined;
  const isKnown = type === "velmo:robokassa:success" || type === "velmo:robokassa:fail";
  return isKnown && Boolean(frame) && source === frame && acceptedOrigins.includes(origin);
}
