import { app, dialog, protocol, safeStorage } from "electron";
import { join, resolve } from "node:path";
import { messageOf } from "../../shared/untrusted.ts";
import { APP_NAME, APP_PROTOCOL, APP_USER_MODEL_ID } from "../appIdentity.ts";
import { initializeDesktopCrashReporting, loadDesktopRendererAssetFilenames } from "../crashReports/crashReporting.ts";
import { createHostState, type HostState } from "../hostState.ts";
import { APP_SCHEME, rendererDistDir } from "../pages/pageAddresses.ts";
import type { ShellServices } from "../services/services.ts";
import { createSessionStore } from "../session/sessionStore.ts";
import { startLifecycleTelemetry } from "../telemetry/lifecycleTelemetry.ts";
import { handleDeepLinkArgument } from "./deepLinks.ts";
import { configureUserAgent, hostFetch } from "./hostNetwork.ts";
import { openProfile } from "./profile.ts";
import { runReadyPhase } from "./readyPhase.ts";
import { type Environment, loadRuntimeConfig, resolveSettings } from "./settings.ts";
import { watchShell } from "./watchShell.ts";

export interface Launch {
  appDir: string;
  env: Environment;
  argv: string[];
  platform: NodeJS.Platform;
  services: ShellServices;
}

/** Everything up to the first `await` runs before the shell is ready, which several of its steps require. */
export async function startHost(launch: Launch): Promise<void> {
  try {
    const host = prepareHost(launch);
    if (!app.requestSingleInstanceLock()) return app.quit();
    startLifecycleTelemetry(host);
    watchShell(host);
    registerAsLinkHandler(launch.argv);
    handleDeepLinkArgument(host, launch.argv);
    await app.whenReady();
    await runReadyPhase(host, launch.services);
  } catch (error) {
    // A process without windows would keep the lock, and every later start would end in silence.
    console.error("[desktop] start failed", error);
    dialog.showErrorBox(`Не удалось запустить ${APP_NAME}`, messageOf(error));
    app.exit(1);
  }
}

function prepareHost({ appDir, env, platform, services }: Launch): HostState {
  // The shell names the user-data folder after the application when the folder is first asked for.
  app.setName(APP_NAME);
  configureUserAgent();
  app.commandLine.appendSwitch("lang", "ru");
  app.commandLine.appendSwitch("accept-lang", "ru-RU,ru");
  // The pages reach the server through the bridge, and slow transfers would soon hold all six connections to it.
  app.commandLine.appendSwitch("ignore-connections-limit", "127.0.0.1");

  const { isPackaged } = app;
  const config = loadRuntimeConfig([
    join(rendererDistDir(appDir), "desktop-runtime-config.json"),
    join(appDir, "host", "runtime-config.json"),
  ]);
  // Whoever can set a variable must not get a page of their own into the installed application, beside its keychain.
  const settings = resolveSettings(isPackaged ? { ...env, VELMO_DESKTOP_DEV_SERVER_URL: "" } : env, config);
  const profile = openProfile(
    settings,
    { appData: app.getPath("appData"), userData: app.getPath("userData") },
    isPackaged,
  );
  // The log, the crash client and the single-instance lock all belong to this folder.
  app.setPath("userData", profile.userDataDir);

  const host = createHostState({
    platform,
    isPackaged,
    version: app.getVersion(),
    appDir,
    settings,
    profile,
    log: services.openLog({ console: !settings.DEV_SERVER_URL }),
    fetch: hostFetch,
    sessionStore: createSessionStore({
      file: join(profile.userDataDir, "auth-session.bin"),
      origin: profile.apiOrigin,
      instanceId: profile.selectedServer?.instanceId ?? "",
      storage: safeStorage,
    }),
    rendererAssetFilenames: isPackaged ? loadDesktopRendererAssetFilenames(appDir) : [],
  });

  // The crash client registers a scheme of its own first, and adds it to the registration that follows.
  initializeDesktopCrashReporting(host, services);
  protocol.registerSchemesAsPrivileged([
    {
      scheme: APP_SCHEME,
      privileges: {
        standard: true,
        secure: true,
        supportFetchAPI: true,
        stream: true,
        corsEnabled: true,
        codeCache: true,
      },
    },
  ]);
  if (platform === "win32") app.setAppUserModelId(APP_USER_MODEL_ID);
  return host;
}

function registerAsLinkHandler([, script]: string[]): void {
  if (!process.defaultApp) app.setAsDefaultProtocolClient(APP_PROTOCOL);
  else if (script) app.setAsDefaultProtocolClient(APP_PROTOCOL, process.execPath, [resolve(script)]);
}
