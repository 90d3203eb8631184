import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const PROGRAMS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge"];

const USUAL_PLACES = [
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  ...[process.env.PROGRAMFILES, process.env["PROGRAMFILES(X86)"], process.env.LOCALAPPDATA].flatMap((base) =>
    base
      ? [join(base, "Google/Chrome/Application/chrome.exe"), join(base, "Microsoft/Edge/Application/msedge.exe")]
      : [],
  ),
];

/** Pages that Chromium loads for each window's address bar, seen or not. They cost more than opening the messenger. */
export const ADDRESS_BAR_FEATURES = ["WebUIOmniboxPopup", "WebUIOmniboxAimPopup", "WebUIOmniboxFullPopup"];

/** Chromium obeys only the last `--disable-features`, so ours has to repeat what Playwright's own would switch off. */
const PLAYWRIGHT_DISABLED_FEATURES = [
  "AimEnabled",
  "AvoidCorsURLLoaderRestartOnRedirect",
  "AvoidUnnecessaryBeforeUnloadCheckSync",
  "DestroyProfileOnBrowserClose",
  "HttpsUpgrades",
  "HttpsFirstBalancedModeAutoEnable",
  "LensOverlay",
  "MediaRouter",
  "NetworkTimeServiceQuerying",
  "OptimizationHints",
  "PaintHolding",
  "PreconnectToSearch",
  "SuppressFullscreenFromUnfocusedView",
  "ThirdPartyStoragePartitioning",
  "Translate",
];

/** The installed Chromium (or a browser made of it); `VELMO_CHROMIUM` names another. */
export function findChromium(): string | undefined {
  if (process.env.VELMO_CHROMIUM) return process.env.VELMO_CHROMIUM;
  const folders = (process.env.PATH ?? "").split(delimiter);
  const onPath = PROGRAMS.flatMap((program) => folders.map((folder) => join(folder, program)));
  return [...onPath, ...USUAL_PLACES].find((path) => existsSync(path));
}

/** Keeps Chromium from calling home. As root it only starts without its sandbox. */
export function chromiumArguments(): string[] {
  return [
    "--no-first-run",
    "--no-default-browser-check",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    "--disable-quic",
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
  ];
}

/** For Playwright's `launch`. */
export function chromiumLaunchOptions(): { executablePath: string | undefined; args: string[] } {
  const disabled = [...PLAYWRIGHT_DISABLED_FEATURES, ...ADDRESS_BAR_FEATURES];
  return { executablePath: findChromium(), args: [...chromiumArguments(), `--disable-features=${disabled.join(",")}`] };
}
