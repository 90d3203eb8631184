import { existsSync } from "node:fs";
import { join } from "node:path";
import { rendererDistDir } from "../pages/pageAddresses.ts";

/** The icon of windows and notifications. With a development server there are no client files, only the host's copy. */
export function findAppIcon(appDir: string): string | undefined {
  return [rendererDistDir(appDir), join(appDir, "host")]
    .map((folder) => join(folder, "velmo-favicon.png"))
    .find((file) => existsSync(file));
}
