import { globSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { MainScreen } from "./screen.ts";

const E2E = join(import.meta.dirname, "..");

/** What `npm run screens` photographs: the `screens.ts` of every subject that has their accessibility checked. */
export async function mainScreens(): Promise<(MainScreen & { subject: string })[]> {
  const subjects = globSync("*/accessibility.e2e.ts", { cwd: E2E }).map(dirname).sort();
  const lists = subjects.map(async (subject) => {
    const file = pathToFileURL(join(E2E, subject, "screens.ts"));
    const { screens } = (await import(file.href)) as { screens: readonly MainScreen[] };
    return screens.map((screen) => ({ ...screen, subject }));
  });
  return (await Promise.all(lists)).flat();
}
