import { asList, asRecord, isFiniteNumber, isInteger, isOneOf, isRecord, trimmedText } from "../untrusted.ts";
import {
  CRASH_LEVELS,
  type CrashBreadcrumb,
  type CrashEvent,
  type CrashException,
  type CrashFrame,
  type CrashMechanism,
  RELEASE_PREFIX,
} from "./crashEvent.ts";
import { normalizeDesktopPlatform, type ProcessType } from "./processNames.ts";
import { sanitizeStackFilename } from "./stackFilenames.ts";

const EXCEPTION_TYPES = [
  "AbortError",
  "AggregateError",
  "AssertionError",
  "DOMException",
  "Error",
  "EvalError",
  "OutOfMemoryError",
  "RangeError",
  "ReferenceError",
  "SyntaxError",
  "SystemError",
  "TypeError",
  "UnhandledRejection",
  "URIError",
];

/**
 * What host and pages scrub alike. The event is built anew from an allow-list and nothing is deleted from the
 * original, so a field that a later version of the crash client adds cannot slip through.
 */
export function rebuildEvent(
  event: Record<string, unknown>,
  assetFilenames: string[],
  processType: ProcessType | undefined,
): CrashEvent {
  const { timestamp, level, platform } = event;
  const breadcrumbs = asList(event.breadcrumbs).flatMap(
    (breadcrumb) => scrubDesktopRendererBreadcrumb(breadcrumb) ?? [],
  );
  const exceptions = asList(asRecord(event.exception).values).slice(-10);
  return {
    type: undefined,
    event_id: matching(/^[\da-f]{32}$/, event.event_id),
    timestamp: isFiniteNumber(timestamp) ? timestamp : undefined,
    level: isOneOf(CRASH_LEVELS, level) ? level : undefined,
    platform: isOneOf(["javascript", "node", "native"], platform) ? platform : undefined,
    release: scrubRelease(trimmedText(event.release)),
    environment: event.environment === "production" ? "production" : undefined,
    message: event.message ? "Desktop application error" : undefined,
    contexts: scrubRendererState(asRecord(event.contexts).desktop_renderer_state),
    tags: isRecord(event.tags) ? scrubTags(event.tags, processType) : undefined,
    breadcrumbs: breadcrumbs.length > 0 ? breadcrumbs.slice(-50) : undefined,
    exception:
      exceptions.length > 0 ? { values: exceptions.map((entry) => scrubException(entry, assetFilenames)) } : undefined,
  };
}

/** Only the fact that some state changed survives, and only for our own categories. */
export function scrubDesktopRendererBreadcrumb(breadcrumb: unknown): CrashBreadcrumb | null {
  const { category, level } = asRecord(breadcrumb);
  const area = /^(desktop(?=\.)|app(?=\.)|updater(?=\.|$))/.exec(trimmedText(category))?.[0];
  if (!area) return null;
  return {
    category: `${area}.state`,
    level: isOneOf(CRASH_LEVELS, level) ? level : undefined,
    message: "Desktop application state changed",
  };
}

function scrubRelease(release: string): string | undefined {
  const isOurs = release.startsWith(RELEASE_PREFIX) && /^[\w.+-]{1,32}$/.test(release.slice(RELEASE_PREFIX.length));
  return isOurs ? release : undefined;
}

function scrubRendererState(context: unknown): CrashEvent["contexts"] {
  if (!isRecord(context)) return undefined;
  const event_type = context.event_type === "renderer_responsive" ? "renderer_responsive" : "renderer_unresponsive";
  return { desktop_renderer_state: { event_type } };
}

function scrubTags(tags: Record<string, unknown>, processType: ProcessType | undefined): CrashEvent["tags"] {
  return {
    desktop_platform: "desktop_platform" in tags ? normalizeDesktopPlatform(tags.desktop_platform) : undefined,
    process_type: processType,
    is_packaged: "is_packaged" in tags ? String(/^\s*true\s*$/i.test(String(tags.is_packaged))) : undefined,
  };
}

function scrubException(exception: unknown, assetFilenames: string[]): CrashException {
  const { type: name, mechanism, stacktrace } = asRecord(exception);
  const type = EXCEPTION_TYPES.find((known) => known === trimmedText(name)) ?? "Error";
  return {
    type,
    // An error's own message may quote anything.
    value: type,
    mechanism: isRecord(mechanism) ? safeMechanism(mechanism) : undefined,
    stacktrace: scrubStacktrace(stacktrace, assetFilenames),
  };
}

function safeMechanism(mechanism: Record<string, unknown>): CrashMechanism {
  const { type } = mechanism;
  return {
    type: isOneOf(["instrument", "onerror", "onunhandledrejection"], type) ? type : "generic",
    handled: flag(mechanism.handled),
    synthetic: flag(mechanism.synthetic),
    is_exception_group: flag(mechanism.is_exception_group),
    exception_id: isInteger(mechanism.exception_id) ? mechanism.exception_id : undefined,
    parent_id: isInteger(mechanism.parent_id) ? mechanism.parent_id : undefined,
  };
}

function scrubStacktrace(stacktrace: unknown, assetFilenames: string[]): CrashException["stacktrace"] {
  const { frames, frames_omitted } = asRecord(stacktrace);
  if (!Array.isArray(frames)) return undefined;
  const [first, last, ...more] = asList(frames_omitted);
  return {
    frames: frames.slice(-100).map((frame) => scrubFrame(asRecord(frame), assetFilenames)),
    frames_omitted: isInteger(first) && isInteger(last) && more.length === 0 ? [first, last] : undefined,
  };
}

function scrubFrame(frame: Record<string, unknown>, assetFilenames: string[]): CrashFrame {
  const filename = trimmedText(frame.filename);
  const position = (value: unknown) => (isInteger(value) && value >= 0 ? value : undefined);
  return {
    filename: filename ? sanitizeStackFilename(filename, assetFilenames) : undefined,
    lineno: position(frame.lineno),
    colno: position(frame.colno),
    in_app: flag(frame.in_app),
  };
}

function flag(value: unknown): boolean | undefined {
  return typeof value === "boolean" ? value : undefined;
}

function matching(pattern: RegExp, value: unknown): string | undefined {
  return pattern.exec(trimmedText(value))?.[0];
}
