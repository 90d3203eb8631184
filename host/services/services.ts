import type { CrashBreadcrumb, CrashEvent } from "../../shared/crashReports/crashEvent.ts";

/** What the host takes from packages that run only inside the real shell. */
export interface ShellServices {
  openLog(options: { console: boolean }): HostLog;
  openUpdateClient(options: UpdateClientOptions): UpdateClient;
  /** Must be called before the shell is ready, and before the page scheme is registered. */
  startCrashClient(options: CrashClientOptions): CrashClient;
}

/** Lines are English and begin with their area in brackets. They hold no tokens, message texts or names. */
export interface HostLog {
  info(line: string, details?: object): void;
  warn(line: string, details?: object): void;
  error(line: string, details?: object): void;
}

export type UpdateReport =
  | { kind: "checking" | "not-available" }
  | { kind: "available" | "downloaded"; version: string }
  | { kind: "progress"; progress: { percent?: number } }
  | { kind: "error"; error?: unknown };

export interface UpdateClientOptions {
  allowPrerelease: boolean;
  log: HostLog;
  onReport(report: UpdateReport): void;
}

/** Downloads what it finds, and installs only when asked. */
export interface UpdateClient {
  check(): Promise<void>;
  /** Installs silently and starts the application again. */
  quitAndInstall(): void;
}

export interface CrashClientOptions {
  dsn: string;
  environment: string;
  release: string;
  tags: Record<string, string>;
  /** Pages in these session partitions report through the host too, like those of the default session. */
  partitions: string[];
  scrubEvent(event: unknown): CrashEvent | null;
  scrubDesktopRendererBreadcrumb(breadcrumb: unknown): CrashBreadcrumb | null;
}

export interface CrashMessage {
  message: string;
  level: "warning" | "error";
  tags: Record<string, string>;
  contexts: Record<string, Record<string, unknown>>;
}

export interface CrashClient {
  captureMessage(report: CrashMessage): void;
  addBreadcrumb(breadcrumb: { category: string; level: "info" | "warning" }): void;
}
