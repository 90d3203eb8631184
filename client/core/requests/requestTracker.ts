export type RequestOutcome = "success" | "failed" | "cancelled";

/** Hears of a request's start. The function that it returns is called once, with the outcome. */
export type RequestTracker = (path: string, method: string) => (outcome: RequestOutcome) => void;

let tracker: RequestTracker | null = null;

export function registerRequestTracker(next: RequestTracker | null): void {
  tracker = next;
}

export function trackRequestKind(path: string, method: string): (outcome: RequestOutcome) => void {
  return tracker?.(path, method) ?? (() => {});
}
