import { app, session } from "electron";
import { messageOf } from "../../shared/untrusted.ts";
import type { ShellServices } from "./services.ts";

/** None of these adds context, breadcrumbs, profiles or run tracking of its own. Whatever a new version brings is off. */
const CRASH_INTEGRATIONS = new Set([
  "SentryMinidump",
  "OnUncaughtException",
  "OnUnhandledRejection",
  "EventFilters",
  "FunctionToString",
  "LinkedErrors",
  "NormalizePaths",
]);

// Each package is required on first use: they look at the user-data folder, which is chosen after the imports have
// run, and an import that is awaited would come too late for the crash client.
export const shellServices: ShellServices = {
  openLog(options) {
    // `initialize()` is left out: it would put a second bridge object into every page.
    const log = require("electron-log/main") as typeof import("electron-log/main");
    if (!options.console) log.transports.console.level = false;
    return log;
  },

  openUpdateClient({ allowPrerelease, log, onReport }) {
    const { autoUpdater } = require("electron-updater") as typeof import("electron-updater");
    autoUpdater.logger = log;
    autoUpdater.autoDownload = true;
    autoUpdater.autoInstallOnAppQuit = false;
    autoUpdater.allowPrerelease = allowPrerelease;
    autoUpdater.forceDevUpdateConfig = !app.isPackaged;
    autoUpdater.on("checking-for-update", () => onReport({ kind: "checking" }));
    autoUpdater.on("update-available", ({ version }) => onReport({ kind: "available", version }));
    autoUpdater.on("update-not-available", () => onReport({ kind: "not-available" }));
    autoUpdater.on("download-progress", (progress) => onReport({ kind: "progress", progress }));
    autoUpdater.on("update-downloaded", ({ version }) => onReport({ kind: "downloaded", version }));
    autoUpdater.on("error", (error) => onReport({ kind: "error", error }));
    return {
      async check() {
        const result = await autoUpdater.checkForUpdates();
        // The package reports nothing at all then, and the state would stay "checking".
        if (!result) throw new Error("This installation cannot update itself.");
        result.downloadPromise?.catch((error) => log.warn("[updater] download failed", { error: messageOf(error) }));
      },
      quitAndInstall: () => autoUpdater.quitAndInstall(true, true),
    };
  },

  startCrashClient({ dsn, environment, release, tags, partitions, scrubEvent, scrubDesktopRendererBreadcrumb }) {
    const sentry = require("@sentry/electron/main") as typeof import("@sentry/electron/main");
    sentry.init({
      dsn,
      environment,
      release,
      initialScope: { tags },
      // Pages report over a scheme, so that they need no preload script beside ours.
      ipcMode: sentry.IPCMode.Protocol,
      getSessions: () => [session.defaultSession, ...partitions.map((name) => session.fromPartition(name))],
      dataCollection: { userInfo: false },
      sendClientReports: false,
      attachStacktrace: true,
      attachScreenshot: false,
      enableRendererProfiling: false,
      tracesSampleRate: 0,
      profileSessionSampleRate: 0,
      integrations: (defaults) => defaults.filter(({ name }) => CRASH_INTEGRATIONS.has(name)),
      beforeBreadcrumb: scrubDesktopRendererBreadcrumb,
      beforeSendLog: () => null,
      beforeSend(event, hint) {
        // The dump of a native crash holds paths and raw memory, and cannot be scrubbed.
        hint.attachments = [];
        return scrubEvent(event);
      },
    });
    return {
      captureMessage: ({ message, ...scope }) => void sentry.captureMessage(message, scope),
      addBreadcrumb: (breadcrumb) => sentry.addBreadcrumb(breadcrumb),
    };
  },
};
