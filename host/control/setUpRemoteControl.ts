import { app, powerMonitor, screen } from "electron";
import { join } from "node:path";
import { hearServerTime } from "../../shared/serverClock.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import { forgetSharedScreen } from "../capture/shareRecovery.ts";
import type { HostState } from "../hostState.ts";
import { clearRemoteControlContext } from "./controlChannels.ts";
import { createControlUi } from "./controlUi.ts";
import { InputHelper } from "./InputHelper.ts";
import { RemoteControlHost } from "./RemoteControlHost.ts";

const REQUEST_WAIT_MS = 4000;

/** Only macOS and Windows computers can be controlled, and for trials an unpackaged host on Linux, as Windows is. */
export function setUpRemoteControl(host: HostState): void {
  const isTrial = host.platform === "linux" && !host.isPackaged && host.settings.REMOTE_CONTROL_TRIAL;
  const platform = isTrial ? "win32" : host.platform;
  if (platform !== "darwin" && platform !== "win32") return;

  const helperPath = inputHelperPath(host);
  const control = new RemoteControlHost({
    ui: createControlUi(host, helperPath),
    helper: new InputHelper(helperPath),
    platform,
    capture: () => host.remoteControlCapture,
    toPhysicalRect: (bounds) => (host.platform === "win32" ? screen.dipToScreenRect(null, bounds) : bounds),
    emit: (event) => deliverRendererEvent(host, "remote-control", event, "main"),
    api: (suffix, method, body) => askServer(host, suffix, method, body),
  });
  host.remoteControlHost = control;

  // Nobody sees what is done on a computer that sleeps or is locked.
  powerMonitor.on("suspend", () => clearRemoteControlContext(host));
  powerMonitor.on("lock-screen", () => clearRemoteControlContext(host));
  screen.on("display-added", forgetScreen);
  screen.on("display-removed", forgetScreen);
  screen.on("display-metrics-changed", forgetScreen);
  app.on("will-quit", () => void control.close());

  function forgetScreen(): void {
    forgetSharedScreen(host);
    clearRemoteControlContext(host);
  }
}

function inputHelperPath(host: HostState): string {
  const program = host.platform === "win32" ? "velmo-input.exe" : "velmo-input";
  if (host.isPackaged) return join(process.resourcesPath, "input-helper", program);
  return join(host.appDir, "input-helper", `${process.platform}-${process.arch}`, program);
}

async function askServer(host: HostState, suffix: string, method: string, body?: object): Promise<unknown> {
  if (!host.desktopAuthToken) throw new Error("not_authenticated");
  const response = await host.fetch(`${host.profile.apiOrigin}/v1/remote-control/sessions${suffix}`, {
    method,
    headers: { Authorization: `Bearer ${host.desktopAuthToken}`, "Content-Type": "application/json" },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(REQUEST_WAIT_MS),
    redirect: "error",
  });
  hearServerTime(response);
  if (!response.ok) throw new Error("remote_control_authorization_failed");
  return response.json();
}
