import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { externalMediaFromEnvironment } from "../platform/media/externalMedia.ts";
import { sampleArchives } from "../platform/messenger/resources/imports/sampleArchives.ts";
import { SAMPLE_CODE, SAMPLE_SIGN_INS } from "../platform/messenger/sample/facts.ts";
import { ROOT } from "./buildClient.ts";

const CALLING_ALONE = `Until she signs in herself, Марина answers calls, and rings when you write her "позвони".
Under "Звонки" some colleagues hold a meeting; the others come when you call a group.`;

/** What stays between two runs: the server's state and the profiles of the windows. Deleting it starts afresh. */
export function localFolder(...path: string[]): string {
  const folder = join(ROOT, ".local", ...path);
  mkdirSync(folder, { recursive: true });
  return folder;
}

export function hasDisplay(): boolean {
  return process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** One origin holds one session, so two people in one browser need two names for this machine. */
export function printHowToSignIn(port: number): void {
  const people = SAMPLE_SIGN_INS.map(({ name, phone, note }) => `  ${phone}  ${name} (${note})`);
  console.log(
    [
      "",
      "The messenger runs at",
      `  http://localhost:${port}   for one person`,
      `  http://127.0.0.1:${port}   for a second one`,
      "",
      "Sign in with one of these numbers (any other signs up):",
      ...people,
      `The code is always ${SAMPLE_CODE}.`,
      ...(externalMediaFromEnvironment() ? [] : [CALLING_ALONE]),
      `Old chats to import lie in ${writeSampleArchives()}.`,
      "",
      "Ctrl+C ends it.",
    ].join("\n"),
  );
}

/** For the menu of a direct chat, and for that of a space's folder. */
function writeSampleArchives(): string {
  const folder = localFolder("imports");
  for (const [name, bytes] of Object.entries(sampleArchives())) writeFileSync(join(folder, name), bytes);
  return folder;
}

/** Settles when the user ends the command. */
export function interrupted(): Promise<void> {
  return new Promise((resolve) => {
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => resolve());
  });
}
