import type { MessageBoxOptions, SaveDialogOptions } from "electron";
import { existsSync } from "node:fs";
import { format, parse } from "node:path";
import { underTest } from "../mode.ts";
import { askInWindow } from "./messageWindow.ts";
import { records } from "./records.ts";

/** Where a test wants the next files saved. Without an answer its dialogs are cancelled. */
export const saveAnswers: string[] = [];

/** Errors go to the terminal, a question gets a window, and a file is saved where the dialog would have proposed. */
export const dialog = {
  showErrorBox(title: string, content: string): void {
    tell("error", `${title}\n${content}`);
  },

  async showMessageBox(...windowAndOptions: unknown[]) {
    return { response: await askInWindow(windowAndOptions.at(-1) as MessageBoxOptions), checkboxChecked: false };
  },

  async showSaveDialog(...windowAndOptions: unknown[]) {
    const { defaultPath = "" } = windowAndOptions.at(-1) as SaveDialogOptions;
    const filePath = (underTest ? saveAnswers.shift() : unusedName(defaultPath)) ?? "";
    tell("save", underTest ? defaultPath : `Saving as ${filePath}`);
    return { canceled: filePath === "", filePath };
  },
};

function tell(kind: "error" | "save", text: string): void {
  if (underTest) records.dialogs.push({ kind, text });
  else console.error(text);
}

/** Nobody is asked, so nothing may be overwritten. */
function unusedName(path: string): string {
  const { dir, name, ext } = parse(path);
  let candidate = path;
  for (let copy = 2; existsSync(candidate); copy += 1) candidate = format({ dir, name: `${name} (${copy})`, ext });
  return candidate;
}
