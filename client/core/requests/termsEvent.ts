const TERMS_EVENT = "velmo:terms-acceptance-required";

const page: EventTarget = globalThis.window ?? new EventTarget();

/** The server may answer any request with "accept the terms first". */
export function onTermsAcceptanceRequired(listener: () => void): () => void {
  page.addEventListener(TERMS_EVENT, listener);
  return () => page.removeEventListener(TERMS_EVENT, listener);
}

export function notifyTermsAcceptanceRequired(status: number, code: string | undefined): void {
  if (status === 428 && code === "terms_acceptance_required") page.dispatchEvent(new Event(TERMS_EVENT));
}
