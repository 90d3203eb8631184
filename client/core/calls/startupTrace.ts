export type StartupTraceFinder = (
  callId: string,
  kind: "direct" | "conference",
) => { mark(stage: "token_ready"): void } | null | undefined;

let getStartupTrace: StartupTraceFinder | null = null;

/** The media engine times the start of each call. One of its stages ends in an endpoint's reply. */
export function registerStartupTraces(finder: StartupTraceFinder | null): void {
  getStartupTrace = finder;
}

export function markTokenReady(kind: "direct" | "conference", record?: { id: string; join_token?: string }): void {
  if (record?.join_token) getStartupTrace?.(record.id, kind)?.mark("token_ready");
}
