import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { gzipSync } from "node:zlib";
import { FIRST_LOAD_KB } from "../firstLoadBudget.ts";
import type { Figure, Stage } from "./measurement.ts";
import { openChat, openWorkplace } from "./workplace.ts";

/** Code that is fetched when the page is idle has been asked for by then. */
const IDLE_MS = 2000;

/** Every script and style up to a chat that can be written in, with the page that names them, in gzip. */
export async function measureFirstLoad(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [80] });
  const { page } = await workplace.newWindow();
  const files = new Set(["/index.html"]);
  page.context().on("request", (request) => {
    const { pathname } = new URL(request.url());
    if (/\.(?:m?js|css|wasm)$/.test(pathname)) files.add(pathname);
  });
  await page.goto("/");
  await openChat(page, 0);
  await sleep(IDLE_MS);

  const kilobytes = (names: RegExp) =>
    [...files]
      .filter((file) => names.test(file))
      .reduce((sum, file) => sum + gzipSync(readFileSync(join(stage.clientDir, file))).length / 1000, 0);
  const editor = kilobytes(/RichComposer/);
  assert(editor > 0 && kilobytes(/\.css$/) > 0, "The editor or the styles were not seen loading");
  const note = `${editor.toFixed(0)} kB of it is the editor, which is fetched after the list shows`;
  return { value: kilobytes(/./), floor: FIRST_LOAD_KB, note };
}
