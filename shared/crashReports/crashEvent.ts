// All that a crash report may hold. Every text in it is fixed, one of a fixed list, or the name of one of our files.

export const CRASH_LEVELS = ["debug", "info", "warning", "error", "fatal"] as const;

/** Followed by the application's version. */
export const RELEASE_PREFIX = "ru.velmo.messenger.desktop@";

type CrashLevel = (typeof CRASH_LEVELS)[number];

export interface CrashEvent {
  /** The service's mark of an error event. */
  type: undefined;
  event_id?: string;
  timestamp?: number;
  level?: CrashLevel;
  platform?: string;
  release?: string;
  environment?: "production";
  message?: string;
  fingerprint?: string[];
  contexts?: Record<string, Record<string, string | number | null>>;
  tags?: Record<string, string | undefined>;
  breadcrumbs?: CrashBreadcrumb[];
  exception?: { values: CrashException[] };
}

export interface CrashBreadcrumb {
  category: string;
  level?: CrashLevel;
  message: string;
}

export interface CrashException {
  type: string;
  value: string;
  mechanism?: CrashMechanism;
  stacktrace?: { frames: CrashFrame[]; frames_omitted?: [number, number] };
}

export interface CrashMechanism {
  type: string;
  handled?: boolean;
  synthetic?: boolean;
  is_exception_group?: boolean;
  exception_id?: number;
  parent_id?: number;
}

export interface CrashFrame {
  filename?: string;
  lineno?: number;
  colno?: number;
  in_app?: boolean;
}
