import type { UpdaterState, UpdaterStatus } from "../../shared/desktop/bridge.ts";
import { clamp, isFiniteNumber, messageOf } from "../../shared/untrusted.ts";
import type { UpdateReport } from "../services/services.ts";

export const INITIAL_UPDATER_STATE: UpdaterState = {
  status: "idle",
  message: "",
  version: "",
  downloadPercent: 0,
  readyToRestart: false,
  errorMessage: "",
  extra: null,
};

export interface UpdaterStep {
  status: UpdaterStatus;
  message: string;
  version?: string;
  progress?: { percent?: number };
}

export function nextUpdaterState(previous: UpdaterState, step: UpdaterStep): UpdaterState {
  const { status, message, version = previous.version, progress = null } = step;
  return {
    status,
    message,
    version,
    downloadPercent: downloadPercent(previous, step),
    readyToRestart: status === "downloaded",
    errorMessage: status === "error" ? message : "",
    extra: progress,
  };
}

export function describeReport(report: UpdateReport): UpdaterStep {
  switch (report.kind) {
    case "checking":
      return { status: "checking", message: "Checking for updates…" };
    case "not-available":
      return { status: "idle", message: "App is up to date." };
    case "available":
      return { status: "available", message: `Update ${report.version} is available.`, version: report.version };
    case "progress": {
      const { progress } = report;
      return { status: "downloading", message: `Downloading update… ${Math.round(progress.percent ?? 0)}%`, progress };
    }
    case "downloaded":
      return {
        status: "downloaded",
        message: `Update ${report.version} is ready to install.`,
        version: report.version,
      };
    case "error":
      return { status: "error", message: messageOf(report.error) || String(report.error ?? "Update failed.") };
  }
}

function downloadPercent(previous: UpdaterState, { status, progress }: UpdaterStep): number {
  if (isFiniteNumber(progress?.percent)) return clamp(Math.round(progress.percent), 0, 100);
  if (status === "downloading") return previous.downloadPercent;
  return status === "downloaded" ? 100 : 0;
}
