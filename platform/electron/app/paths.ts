import { mkdirSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";

/** The application's `package.json`, one folder above that of its main module. */
export const manifest: { name: string; version: string } = JSON.parse(
  readFileSync(join(dirname(process.argv[1] ?? ""), "../package.json"), "utf8"),
);

const APP_DATA: Partial<Record<NodeJS.Platform, string>> = {
  darwin: join(homedir(), "Library/Application Support"),
  win32: process.env.APPDATA,
};

const paths = {
  appData: APP_DATA[process.platform] ?? process.env.XDG_CONFIG_HOME ?? join(homedir(), ".config"),
  downloads: join(homedir(), "Downloads"),
  userData: "",
};

export function getPath(name: keyof typeof paths): string {
  return paths[name] || join(paths.appData, manifest.name);
}

export function setPath(name: keyof typeof paths, path: string): void {
  paths[name] = path;
}

/** A folder of the stand-in's own inside the profile, so that the real shell never meets its files. */
export function standInFolder(...path: string[]): string {
  const folder = join(getPath("userData"), "stand-in", ...path);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}
