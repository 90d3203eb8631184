import { globSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { MainScreen } from "./screen.ts";

const E2E = join(import.meta.dirname, "..");

/** What `npm run screens` photographs and the accessibility check reads: the `screens.ts` of every subject. */
export async function mainScreens(): Promise<(MainScreen & { subject: string })[]> {
  const lists = globSync("*/screens.ts", { cwd: E2E })
    .sort()
    .map(async (file) => {
      const { screens } = (await import(pathToFileURL(join(E2E, file)).href)) as { screens: readonly MainScreen[] };
      return screens.map((screen) => ({ ...screen, subject: file.split(/[\\/]/)[0] ?? "" }));
    });
  return (await Promise.all(lists)).flat();
}
