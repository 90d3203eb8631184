import type { DesktopPlatform, ProcessGoneReason, ProcessType } from "../../shared/crashReports/processNames.ts";
import { clamp, messageOf } from "../../shared/untrusted.ts";
import type { HostFetch } from "../hostState.ts";
import type { HostLog } from "../services/services.ts";
import { createMarker, type LifecycleMarker, readMarker, writeMarker } from "./lifecycleMarker.ts";

const EVENT_VERSION = 1;
const MAX_QUEUE_SIZE = 20;
const HEARTBEAT_INTERVAL_MS = 60_000;
const REQUEST_TIMEOUT_MS = 5000;
const MAX_UPTIME_MS = 365 * 24 * 60 * 60 * 1000;

/** Nothing in it names a person, a conversation or a path. */
export interface LifecycleEvent {
  event_type:
    | "previous_clean_exit"
    | "previous_unclean_exit"
    | "launch_started"
    | "heartbeat"
    | "renderer_gone"
    | "child_process_gone"
    | "renderer_unresponsive"
    | "renderer_responsive";
  platform?: DesktopPlatform;
  app_version?: string;
  process_type?: ProcessType;
  reason?: ProcessGoneReason;
  uptime_ms?: number;
}

interface ReporterOptions {
  markerPath: string;
  endpoint: string;
  platform: DesktopPlatform;
  appVersion: string;
  fetch: HostFetch;
  log: HostLog;
  uptimeSeconds(): number;
}

/** Tells the server how runs of a signed-in user end. Best effort: a batch that fails is never sent again. */
export class DesktopLifecycleReporter {
  readonly #options: ReporterOptions;
  readonly #currentMarker: LifecycleMarker;
  #queue: LifecycleEvent[] = [];
  #authToken = "";
  #sending = false;
  #heartbeat: NodeJS.Timeout | undefined;

  constructor(options: ReporterOptions) {
    this.#options = options;
    this.#currentMarker = createMarker(options.platform, options.appVersion);
  }

  /** What is queued here waits for the first token. */
  start(): void {
    const previous = readMarker(this.#options.markerPath);
    if (previous?.authenticated) {
      const { state, platform, app_version } = previous;
      const event_type = state === "clean" ? "previous_clean_exit" : "previous_unclean_exit";
      this.#enqueue({ event_type, platform, app_version });
    }
    this.#writeCurrentMarker({});
    this.#enqueue({ event_type: "launch_started" });
    this.#heartbeat = setInterval(() => this.#tick(), HEARTBEAT_INTERVAL_MS).unref();
  }

  setAuthToken(token: string): void {
    this.#authToken = token;
    const authenticated = token !== "";
    if (authenticated !== this.#currentMarker.authenticated) this.#writeCurrentMarker({ authenticated });
    void this.#flush();
  }

  /** Dropped while nobody is signed in. */
  enqueueAuthenticated(event: LifecycleEvent): void {
    const uptime_ms = clamp(Math.round(this.#options.uptimeSeconds() * 1000), 0, MAX_UPTIME_MS);
    if (this.#authToken) this.#enqueue({ ...event, uptime_ms });
  }

  markClean(): void {
    clearInterval(this.#heartbeat);
    this.#writeCurrentMarker({ state: "clean", last_heartbeat_at: new Date().toISOString() });
  }

  #tick(): void {
    this.#writeCurrentMarker({ last_heartbeat_at: new Date().toISOString() });
    this.enqueueAuthenticated({ event_type: "heartbeat" });
  }

  #writeCurrentMarker(change: Partial<LifecycleMarker>): void {
    if (this.#currentMarker.state === "clean") return;
    try {
      writeMarker(this.#options.markerPath, Object.assign(this.#currentMarker, change));
    } catch (error) {
      this.#options.log.warn("[desktop-lifecycle] marker update failed", { error: messageOf(error) });
    }
  }

  #enqueue({ event_type, ...details }: LifecycleEvent): void {
    const { platform, appVersion } = this.#options;
    this.#queue = [...this.#queue, { event_type, platform, app_version: appVersion, ...details }].slice(
      -MAX_QUEUE_SIZE,
    );
    void this.#flush();
  }

  async #flush(): Promise<void> {
    if (this.#sending) return;
    this.#sending = true;
    while (this.#authToken && this.#queue.length > 0) await this.#send(this.#authToken, this.#queue.splice(0));
    this.#sending = false;
  }

  async #send(token: string, events: LifecycleEvent[]): Promise<void> {
    const { endpoint, fetch, log } = this.#options;
    try {
      const { ok, status } = await fetch(endpoint, {
        method: "POST",
        headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" },
        body: JSON.stringify({ version: EVENT_VERSION, events }),
        credentials: "omit",
        redirect: "error",
        signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
      });
      if (ok) return;
      log.warn("[desktop-lifecycle] server rejected telemetry", { status });
      // A token that was refreshed meanwhile is not the one that was refused.
      if ((status === 401 || status === 403) && token === this.#authToken) this.setAuthToken("");
    } catch {
      log.warn("[desktop-lifecycle] telemetry unavailable");
    }
  }
}
