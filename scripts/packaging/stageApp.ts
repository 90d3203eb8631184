import { copyFile, cp } from "node:fs/promises";
import { join } from "node:path";
import { buildHost, RUNTIME_CONFIG_FILE } from "../buildHost.ts";

/** Fills `appDir` with what is shipped: the host for the real shell, the built client and the runtime configuration. */
export async function stageApp(appDir: string, clientDir: string): Promise<void> {
  const shippedClient = join(appDir, "renderer-dist");
  await buildHost({ shell: "electron", outDir: appDir });
  await cp(clientDir, shippedClient, { recursive: true });
  await copyFile(RUNTIME_CONFIG_FILE, join(shippedClient, "desktop-runtime-config.json"));
}
