import type { WebPreferences } from "electron";
import { join } from "node:path";
import { HOST_PROGRAM_FILES } from "../../shared/desktop/hostFiles.ts";
import { WINDOW_ARGUMENTS } from "../bridge/channels.ts";
import type { HostState } from "../hostState.ts";
import { realtimeBaseUrl } from "../pages/realtimePolicy.ts";

/** Holds for every page that the host shows. */
export const ISOLATED_PAGE = {
  sandbox: true,
  contextIsolation: true,
  nodeIntegration: false,
  nodeIntegrationInSubFrames: false,
  webSecurity: true,
  webviewTag: false,
} as const satisfies WebPreferences;

/** For a window that shows the client and holds the bridge. */
export function clientWebPreferences(host: HostState): WebPreferences {
  return {
    ...ISOLATED_PAGE,
    preload: join(host.appDir, HOST_PROGRAM_FILES.preload),
    additionalArguments: buildRendererAdditionalArguments(host),
    plugins: true,
    spellcheck: false,
  };
}

function buildRendererAdditionalArguments({ profile, localApiBridgeOrigin }: HostState): string[] {
  return [
    WINDOW_ARGUMENTS.roomMode + (profile.roomModeActive ? "1" : "0"),
    WINDOW_ARGUMENTS.realtimeBase + realtimeBaseUrl(profile.apiOrigin),
    ...(localApiBridgeOrigin ? [`${WINDOW_ARGUMENTS.apiBase}${localApiBridgeOrigin}/api`] : []),
    WINDOW_ARGUMENTS.publicAppUrl + profile.publicAppUrl,
  ];
}
