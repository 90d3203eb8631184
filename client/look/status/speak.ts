import { floatingHost } from "../overlays/floating.ts";

/** Screen readers follow a place only some time after it has come. */
const NOTICED_AFTER_MS = 150;
const SAID_AFTER_MS = 10_000;

let place: { host: HTMLElement; lines: HTMLElement } | undefined;

/** Has a screen reader say what others see, once it has finished its sentence. */
export function speak(text: string): void {
  const { host, lines } = (place ??= makePlace());
  // Nothing behind a dialog is read.
  if (host.parentElement !== floatingHost()) floatingHost().append(host);
  setTimeout(() => {
    // Many a notice comes just as its dialog goes.
    if (host.parentElement !== floatingHost()) return speak(text);
    const line = document.createElement("p");
    line.textContent = text;
    lines.append(line);
    setTimeout(() => line.remove(), SAID_AFTER_MS);
  }, NOTICED_AFTER_MS);
}

function makePlace() {
  const host = document.createElement("div");
  host.className = "srOnly";
  // At the end of the page it would make that longer.
  host.style.top = "0";
  const lines = document.createElement("div");
  lines.ariaLive = "polite";
  // In a closed root, so that whoever searches the page for a text finds only the one that is shown.
  host.attachShadow({ mode: "closed" }).append(lines);
  return { host, lines };
}
