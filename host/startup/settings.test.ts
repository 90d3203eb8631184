import { writeFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { expect, test } from "vitest";
import { SERVER, temporaryFolder } from "../testing/testHost.ts";
import { openProfile } from "./profile.ts";
import {
  DEFAULT_APP_WINDOW_TITLE,
  type DesktopRuntimeConfig,
  type Environment,
  type HostSettings,
  loadRuntimeConfig,
  resolveSettings,
} from "./settings.ts";

test.each<[Environment, DesktopRuntimeConfig, Partial<HostSettings>]>([
  [{ VELMO_DESKTOP_UPDATE_INTERVAL_MS: "0" }, {}, { UPDATE_INTERVAL_MS: 900_000 }],
  [{ VELMO_DESKTOP_UPDATE_INTERVAL_MS: "-5" }, {}, { UPDATE_INTERVAL_MS: 900_000 }],
  [{ VELMO_DESKTOP_UPDATE_INTERVAL_MS: "99999999999ms" }, {}, { UPDATE_INTERVAL_MS: 2 ** 31 - 1 }],
  [{ VELMO_DESKTOP_APP_CAPTION: "  " }, { desktopAppCaption: "Север" }, { APP_WINDOW_TITLE: DEFAULT_APP_WINDOW_TITLE }],
  [{ VELMO_DESKTOP_APP_CAPTION: "" }, { desktopAppCaption: " Север " }, { APP_WINDOW_TITLE: "Север" }],
  [{ VELMO_DESKTOP_UPDATES_DISABLED: "0" }, { desktopUpdatesDisabled: true }, { DESKTOP_UPDATES_DISABLED: true }],
  [{ VELMO_DESKTOP_UPDATES_DISABLED: " YES " }, {}, { DESKTOP_UPDATES_DISABLED: true }],
  [
    { VELMO_DESKTOP_LIFECYCLE_ENABLED: "enabled" },
    { desktopLifecycleEnabled: true },
    { DESKTOP_LIFECYCLE_ENABLED: false },
  ],
  [{}, { desktopLifecycleEnabled: true }, { DESKTOP_LIFECYCLE_ENABLED: true }],
  [{}, { desktopApiOrigin: "https://a.example/" }, { BUILD_DEFAULT_PUBLIC_APP_URL: "https://a.example" }],
])("%o over %o gives %o", (env, config, expected) => {
  expect(resolveSettings(env, config)).toMatchObject(expected);
});

test("a configuration file that is missing or broken gives way to the next", () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, "broken"), "{");
  writeFileSync(join(folder, "good"), '{"desktopAppCaption":"Север"}');
  const files = ["missing", "broken", "good"].map((name) => join(folder, name));
  expect(loadRuntimeConfig(files)).toEqual({ desktopAppCaption: "Север" });
});

test("a local server, a second person, each selected server and room mode all get folders of their own", () => {
  const appData = temporaryFolder();
  const userData = join(appData, "usual");
  const open = (env: Environment, isPackaged = false) =>
    openProfile(resolveSettings(env, {}), { appData, userData }, isPackaged);
  const folder = (env: Environment, isPackaged = false) =>
    relative(appData, open(env, isPackaged).userDataDir).replaceAll(sep, "/");

  expect(folder({ VELMO_DESKTOP_API_ORIGIN: "http://localhost:8080" })).toBe("Velmo Local");
  expect(folder({ VELMO_DESKTOP_API_ORIGIN: "http://127.0.0.2:8080" })).toBe("usual");
  expect(folder({ VELMO_DESKTOP_USER_DATA_DIR: join(appData, "second") })).toBe("second");
  expect(folder({ VELMO_DESKTOP_USER_DATA_DIR: join(appData, "second") }, true)).toBe("usual");

  writeFileSync(join(userData, "server-selection.json"), JSON.stringify({ active: SERVER }));
  const serverFolder = folder({});
  expect(serverFolder).toMatch(/^usual\/servers\/[\da-f]{64}$/);
  expect(open({ VELMO_DESKTOP_PUBLIC_APP_URL: "https://web.example" }).publicAppUrl).toBe(SERVER.origin);

  writeFileSync(join(appData, serverFolder, "room-mode.json"), '{"active":"true"}');
  expect(folder({})).toBe(serverFolder);
  writeFileSync(join(appData, serverFolder, "room-mode.json"), '{"active":true}');
  expect(folder({})).toBe(`${serverFolder}/room-profile`);
});
