import { appendFileSync, existsSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import { inspect } from "node:util";
import type { HostLog, ShellServices, UpdateClientOptions } from "../../host/services/services.ts";
import { app } from "./app/app.ts";
import { standInFolder } from "./app/paths.ts";

const MAX_LOG_BYTES = 2 ** 20;

/** Lets a test play the update server. */
export const updates: Pick<UpdateClientOptions, "onReport"> = { onReport() {} };

export const shellServices: ShellServices = {
  /** To the file only: the terminal belongs to whoever started the host. */
  openLog(): HostLog {
    const file = join(standInFolder(), "host.log");
    if (existsSync(file) && statSync(file).size > MAX_LOG_BYTES) renameSync(file, `${file}.old`);
    const writer = (level: string) => (line: string, details?: object) => {
      const rest = details ? ` ${inspect(details, { breakLength: Infinity, depth: 4 })}` : "";
      appendFileSync(file, `${new Date().toISOString()} ${level} ${line}${rest}\n`);
    };
    return { info: writer("info"), warn: writer("warn"), error: writer("error") };
  },

  /** Never finds an update by itself, and installs one by starting again as it is. */
  openUpdateClient({ onReport }) {
    updates.onReport = onReport;
    return {
      check: async () => onReport({ kind: "not-available" }),
      quitAndInstall() {
        app.relaunch();
        app.quit();
      },
    };
  },

  /** Writes into a file what would have been sent. */
  startCrashClient({ scrubEvent, scrubDesktopRendererBreadcrumb }) {
    const keep = (report: unknown) => {
      if (report) appendFileSync(join(standInFolder(), "crash-reports.jsonl"), `${JSON.stringify(report)}\n`);
    };
    return {
      captureMessage: (report) => keep(scrubEvent(report)),
      addBreadcrumb: (breadcrumb) => keep(scrubDesktopRendererBreadcrumb(breadcrumb)),
    };
  },
};
