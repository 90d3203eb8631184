import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { findChromium } from "./chromium.ts";

const DEBIAN_INSTALL = "apt-get update && apt-get install -y --no-install-recommends chromium fonts-noto-color-emoji";

const ADVICE: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "brew install --cask google-chrome",
  win32: "winget install Google.Chrome",
};

/** Installs Chromium where that needs no question (Debian, as root); elsewhere says how, and ends the process. */
export function requireChromium(): void {
  if (findChromium()) return;
  const isDebian = existsSync("/etc/debian_version");
  if (isDebian && process.getuid?.() === 0) {
    console.log("Installing Chromium…");
    spawnSync(DEBIAN_INSTALL, {
      shell: true,
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
    if (findChromium()) return;
  }
  const advice = isDebian
    ? `sudo sh -c '${DEBIAN_INSTALL}'`
    : (ADVICE[process.platform] ?? "sudo dnf install chromium");
  console.error(`This command needs Chromium. Install it with\n\n  ${advice}\n\nor name a browser in VELMO_CHROMIUM.`);
  process.exit(1);
}
