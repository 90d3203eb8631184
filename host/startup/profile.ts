import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { ServerRecord } from "../../shared/desktop/bridge.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { loadPreferences, profilePath, type ServerPreferences } from "../servers/preferences.ts";
import type { HostSettings } from "./settings.ts";

/** The server that this run works against, and where its data lives. Fixed until the process ends. */
export interface Profile {
  preferencesFile: string;
  preferences: ServerPreferences;
  selectedServer: ServerRecord | null;
  apiOrigin: string;
  publicAppUrl: string;
  roomModeActive: boolean;
  roomModeFile: string;
  /** Holds the session, web storage and caches. Each server, and room mode on each server, has its own. */
  userDataDir: string;
}

/** Of a meeting-room computer, in its data folder. */
export const ROOM_STORE_FILE = "room.bin";

interface ShellFolders {
  appData: string;
  userData: string;
}

/** Throws on a damaged file: falling back to the default server would send a user to the wrong one. */
export function openProfile(settings: HostSettings, folders: ShellFolders, isPackaged: boolean): Profile {
  const root = defaultUserDataDir(settings, folders, isPackaged);
  const preferencesFile = join(root, "server-selection.json");
  const preferences = naming(preferencesFile, () => loadPreferences(preferencesFile, { isPackaged }));
  const selectedServer = preferences.active;
  const serverDir = profilePath(root, selectedServer);
  const roomModeFile = join(serverDir, "room-mode.json");
  const roomDir = join(serverDir, "room-profile");
  const roomModeActive = isRoomModeActive(roomModeFile, roomDir);
  const userDataDir = roomModeActive ? roomDir : serverDir;
  mkdirSync(userDataDir, { recursive: true });
  return {
    preferencesFile,
    preferences,
    selectedServer,
    apiOrigin: selectedServer?.origin ?? new URL(settings.BUILD_DEFAULT_API_ORIGIN).origin,
    publicAppUrl: selectedServer?.origin ?? settings.BUILD_DEFAULT_PUBLIC_APP_URL,
    roomModeActive,
    roomModeFile,
    userDataDir,
  };
}

function defaultUserDataDir(settings: HostSettings, folders: ShellFolders, isPackaged: boolean): string {
  if (settings.USER_DATA_DIR && !isPackaged) return resolve(settings.USER_DATA_DIR);
  return isLocalDesktopApiOrigin(settings.BUILD_DEFAULT_API_ORIGIN)
    ? join(folders.appData, "Velmo Local")
    : folders.userData;
}

function isLocalDesktopApiOrigin(origin: string): boolean {
  const hostname = URL.parse(origin)?.hostname;
  return hostname === "127.0.0.1" || hostname === "localhost";
}

/** A damaged file must not keep the computer from starting, and one that is registered as a room stays one. */
function isRoomModeActive(file: string, roomDir: string): boolean {
  try {
    return existsSync(file) && asRecord(JSON.parse(readFileSync(file, "utf8"))).active === true;
  } catch {
    return existsSync(join(roomDir, ROOM_STORE_FILE));
  }
}

/** Whoever sees the error box needs to know which file to mend or remove. */
function naming<Content>(file: string, read: () => Content): Content {
  try {
    return read();
  } catch (cause) {
    throw new Error(`Файл настроек повреждён. Исправьте или удалите его:\n${file}\n\n${String(cause)}`, { cause });
  }
}
