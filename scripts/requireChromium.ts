import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { findChromium, findHeadlessShell, findProgram } from "./chromium.ts";

const APT_INSTALL = "apt-get install -y --no-install-recommends";
const DEBIAN_INSTALL = `apt-get update && ${APT_INSTALL} chromium fonts-noto-color-emoji`;

/** Each with its Debian package. */
const TEST_PROGRAMS = { Xvfb: "xvfb", ffmpeg: "ffmpeg" };

const ADVICE: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "brew install --cask google-chrome",
  win32: "winget install Google.Chrome",
};

/** Installs Chromium where that needs no question (Debian, as root); elsewhere says how, and ends the process. */
export function requireChromium(): void {
  if (mayInstall() && !process.env.VELMO_CHROMIUM) {
    if (!findChromium()) install("Chromium", DEBIAN_INSTALL);
    // Apart, since older releases lack it, and everything runs without it.
    if (!findHeadlessShell()) install("Chromium's headless shell", `${APT_INSTALL} chromium-headless-shell`);
  }
  if (findChromium()) return;
  const advice = isDebian()
    ? `sudo sh -c '${DEBIAN_INSTALL}'`
    : (ADVICE[process.platform] ?? "sudo dnf install chromium");
  console.error(`This command needs Chromium. Install it with\n\n  ${advice}\n\nor name a browser in VELMO_CHROMIUM.`);
  process.exit(1);
}

/** Single tests need these, and are skipped where they are missing and cannot be installed without a question. */
export function obtainTestPrograms(): void {
  for (const [name, packageName] of Object.entries(TEST_PROGRAMS)) {
    if (!findProgram(name) && mayInstall()) install(name, `apt-get update && ${APT_INSTALL} ${packageName}`);
  }
}

function isDebian(): boolean {
  return existsSync("/etc/debian_version");
}

function mayInstall(): boolean {
  return isDebian() && process.getuid?.() === 0;
}

function install(name: string, command: string): void {
  console.log(`Installing ${name}…`);
  spawnSync(command, {
    shell: true,
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
}
