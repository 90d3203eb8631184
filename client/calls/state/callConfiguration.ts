import { getCallConfigWithRetry } from "../../core/calls/callConfig.ts";
import { isRetryableError } from "../../core/requests/ApiRequestError.ts";
import type { CallConfig } from "../../records/call.ts";
import { defineResource, type AppRuntime, type Effect } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { activeSessionId } from "./callView.ts";
import { reloadMarker } from "./conferences/reloadMarker.ts";

/** Where the media server is. Pending while there is neither a configuration nor an error. */
export const callConfiguration = defineSlice("callConfiguration", "account", () => ({
  config: null as CallConfig | null,
  error: "",
}));

const reads = defineResource("callConfigurationReads", "account", () => ({
  sequence: 0,
  /** Set while a call or conference is shown: only then is a failed read worth repeating. */
  settled: null as ((retry: boolean, elapsedMs: number) => void) | null,
}));

/**
 * Never fails. A failure that may pass keeps what is known, and shows nothing. Whoever presses for a call is in a hurry,
 * so unless told otherwise this asks again even just after a failure.
 */
export async function refreshCallConfig(app: AppRuntime, signal?: AbortSignal, afresh = true): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const held = app.resource(reads);
  const sequence = ++held.sequence;
  const startedAt = Date.now();
  const isCurrent = () => !signal?.aborted && login.isCurrent() && held.sequence === sequence;
  app.slice(callConfiguration).set({ error: "" });
  try {
    const { config } = await getCallConfigWithRetry(login.accessToken, signal, afresh);
    if (!isCurrent()) return;
    held.settled?.(false, 0);
    app.slice(callConfiguration).set({ config });
    void warmMediaServer(config.livekit_url ?? "");
  } catch (failure) {
    if (!isCurrent()) return;
    const retry = isRetryableError(failure);
    held.settled?.(retry, Date.now() - startedAt);
    const error = "Не удалось загрузить настройки звонка. Повторите подключение.";
    if (!retry) app.slice(callConfiguration).set({ config: null, error });
  }
}

/** The warmer comes with the media library, which no handler may wait for. */
async function warmMediaServer(address: string): Promise<void> {
  const warmer = await import("../engine/diagnostics/connectionWarmer.ts").catch((error: unknown) =>
    console.warn("[call] the media library was not loaded ahead", error),
  );
  warmer?.warmMediaConnection(address);
}

export function mediaServerAddress(app: AppRuntime): string {
  return app.slice(callConfiguration).get().config?.livekit_url ?? "";
}

export const keepCallConfigured: Effect = {
  id: "calls.configuration",
  inputs: (app) => [neededFor(app), currentLogin(app)?.accessToken],
  run(app) {
    if (!neededFor(app)) return;
    const held = app.resource(reads);
    const running = new AbortController();
    let attempt = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const read = (afresh = false) => {
      clearTimeout(timer);
      void refreshCallConfig(app, running.signal, afresh);
    };
    held.settled = (retry, elapsedMs) => {
      clearTimeout(timer);
      if (!retry) return void (attempt = 0);
      const pause = Math.min(30_000, 5000 * 2 ** attempt++);
      timer = setTimeout(read, Math.max(0, pause - elapsedMs) + Math.random() * 1000);
    };
    const readAfresh = () => {
      attempt = 0;
      read(true);
    };
    window.addEventListener("online", readAfresh, { signal: running.signal });
    read();
    return () => {
      held.settled = null;
      running.abort();
      clearTimeout(timer);
    };
  },
};

/** A conference that a reload has interrupted is about to be shown again. */
function neededFor(app: AppRuntime): string | null {
  return activeSessionId(app) || app.resource(reloadMarker).due;
}
