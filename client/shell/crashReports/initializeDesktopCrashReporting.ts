/*
 * Starts Sentry in the desktop page when the host's state allows it, and answers whether it runs.
 * The state is checked first, and only then is the library loaded and set up. From there each
 * error event passes through scrubDesktopRendererEvent, which rebuilds it with the host's list of
 * asset filenames before it is sent.
 */
import type { CrashEvent } from "../../../shared/crashReports/crashEvent.ts";
import { normalizeDesktopPlatform } from "../../../shared/crashReports/processNames.ts";
import { rebuildEvent, scrubDesktopRendererBreadcrumb } from "../../../shared/crashReports/scrubEvent.ts";
import { normalizeRendererAssetFilenames } from "../../../shared/crashReports/stackFilenames.ts";
import type { DesktopState } from "../../../shared/desktop/bridge.ts";
import { asRecord } from "../../../shared/untrusted.ts";
import { getDesktopState } from "../../core/desktop/desktopState.ts";

/** None of these adds context, breadcrumbs or run tracking of its own. Whatever a new version brings is off. */
const INTEGRATIONS = new Set([
  "EventFilters",
  "FunctionToString",
  "BrowserApiErrors",
  "GlobalHandlers",
  "LinkedErrors",
  "Dedupe",
]);

/** Starts reporting the page's errors through the host. Never fails: the page then runs without. */
export async function initializeDesktopCrashReporting(): Promise<boolean> {
  const state = await getDesktopState();
  if (!state || !shouldInitializeDesktopCrashReporting(state)) return false;
  try {
    const assetFilenames = normalizeRendererAssetFilenames(state.crashReporting.rendererAssetFilenames);
    // Loaded on demand, so a browser page or a development build never fetches it, and a failed
    // load ends in the catch below.
    const { init, setTags } = await import("@sentry/electron/renderer");
    init({
      dataCollection: { userInfo: false },
      attachStacktrace: true,
      tracesSampleRate: 0,
      replaysSessionSampleRate: 0,
      replaysOnErrorSampleRate: 0,
      // Filtering the defaults keeps the library's own instances and drops those not named in the
      // set.
      integrations: (defaults) => defaults.filter(({ name }) => INTEGRATIONS.has(name)),
      beforeSend: (event) => scrubDesktopRendererEvent(event, assetFilenames),
      beforeBreadcrumb: scrubDesktopRendererBreadcrumb,
      // Returning null discards the log record.
      beforeSendLog: () => null,
    });
    // is_packaged can be a constant because the check above lets only packaged builds get this
    // far. The process_type set here is read back when an event is scrubbed.
    setTags({
      desktop_platform: normalizeDesktopPlatform(state.platform),
      process_type: "renderer",
      is_packaged: "true",
    });
    return true;
  } catch (error) {
    console.warn("[desktop-observability] crash reporting unavailable", error);
    return false;
  }
}

/**
 * All three must hold: a development build reports nothing even with reporting enabled and an
 * address given.
 */
function shouldInitializeDesktopCrashReporting({ isPackaged, crashReporting }: DesktopState): boolean {
  return isPackaged && crashReporting.enabled && crashReporting.dsn !== "";
}

/**
 * A missing process_type stays missing, "renderer" is kept, and anything else becomes "other", so
 * an unexpected tag value is not passed on as it stands.
 */
function scrubDesktopRendererEvent(event: unknown, assetFilenames: string[]): CrashEvent {
  const fields = asRecord(event);
  const { process_type } = asRecord(fields.tags);
  const processType = process_type === "renderer" ? "renderer" : "other";
  return rebuildEvent(fields, assetFilenames, process_type === undefined ? undefined : processType);
}
