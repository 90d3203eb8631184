import { app } from "electron";
import { spawn } from "node:child_process";
import { RESTART_CODE_VARIABLE } from "../../shared/desktop/hostFiles.ts";
import type { HostState } from "../hostState.ts";

/** Ends the process at once, without the steps of quitting, and starts the application again. */
export function restart(host: HostState): void {
  // Until the process has ended, the page could store its session again.
  host.serverSwitchInProgress = true;
  // A script that keeps a server running for this process has to know that this is not its end.
  const restartCode = Number(process.env[RESTART_CODE_VARIABLE]);
  if (restartCode && !app.isPackaged) return app.exit(restartCode);
  // Both variables may also be inherited from another program's AppImage.
  const { APPIMAGE, APPDIR } = process.env;
  if (APPIMAGE && APPDIR && process.execPath.startsWith(APPDIR)) restartAppImage(APPIMAGE);
  else app.relaunch();
  app.exit(0);
}

/** The shell's own relaunch runs from the image's mount, which goes away with this process. */
function restartAppImage(image: string): void {
  app.releaseSingleInstanceLock();
  spawn(image, process.argv.slice(1), { detached: true, stdio: "ignore" }).unref();
}
