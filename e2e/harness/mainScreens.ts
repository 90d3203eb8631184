import { globSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { MainScreen } from "./screen.ts";

const E2E = join(import.meta.dirname, "..");

/** Narrows the accessibility check to these subjects, separated by commas. */
export const SUBJECTS_VARIABLE = "VELMO_SUBJECTS";

export function subjectsWithScreens(): string[] {
  return globSync("*/screens.ts", { cwd: E2E }).map(dirname).sort();
}

/** What `npm run screens` photographs and the accessibility check reads: the `screens.ts` of every subject. */
export async function mainScreens(): Promise<(MainScreen & { subject: string })[]> {
  const lists = subjectsWithScreens().map(async (subject) => {
    const file = pathToFileURL(join(E2E, subject, "screens.ts"));
    const { screens } = (await import(file.href)) as { screens: readonly MainScreen[] };
    return screens.map((screen) => ({ ...screen, subject }));
  });
  return (await Promise.all(lists)).flat();
}
