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

/** The local media server is on loopback, which calls otherwise pass over on a machine without a network. */
export const LOOPBACK_CALLS = "--allow-loopback-in-peer-connection";

/** A microphone that beeps, a camera and a screen that draw, and "allow" to every prompt for them. */
export const FAKE_DEVICES = ["--use-fake-device-for-media-stream", "--use-fake-ui-for-media-stream"];

/** Where nothing is measured, a third of the camera's pictures do. Without a graphics card each is costly to draw. */
export const CALM_FAKE_DEVICES = ["--use-fake-device-for-media-stream=fps=10", "--use-fake-ui-for-media-stream"];

/** For pages that are gone before optimised code pays off, while others wait for the same cores. */
export const SHORT_VISITS = ["--js-flags=--no-opt --no-maglev", "--num-raster-threads=1"];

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
  return [...PROGRAMS.flatMap(placesOnPath), ...USUAL_PLACES].find((path) => existsSync(path));
}

/** Chromium without its own interface: a window costs a third less processor time. */
export function findHeadlessShell(): string | undefined {
  if (process.env.VELMO_CHROMIUM) return undefined;
  return findProgram("chromium-headless-shell");
}

export function findProgram(name: string): string | undefined {
  return placesOnPath(name).find((path) => existsSync(path));
}

function placesOnPath(program: string): string[] {
  return (process.env.PATH ?? "").split(delimiter).map((folder) => join(folder, program));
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
    LOOPBACK_CALLS,
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
  ];
}

/** For Playwright's `launch`. The "full" browser is for what is measured, and for what the light one lacks. */
export function chromiumLaunchOptions(kind: "light" | "full" = "light") {
  const disabled = [...PLAYWRIGHT_DISABLED_FEATURES, ...ADDRESS_BAR_FEATURES];
  const executablePath = (kind === "light" && findHeadlessShell()) || findChromium();
  return { executablePath, args: [...chromiumArguments(), `--disable-features=${disabled.join(",")}`] };
}

/** Whether Chromium says, in a line of its console, that the page's content security policy has refused something. */
export function isPolicyViolation(line: string): boolean {
  return line.includes("violates the following Content Security Policy");
}
