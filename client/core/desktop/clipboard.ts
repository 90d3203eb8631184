import type { Outcome } from "../../../shared/desktop/bridge.ts";
import { rememberCaret } from "../../look/overlays/rememberCaret.ts";
import { desktopBridge, isDesktop, tellHost } from "./bridge.ts";

export async function copyTextToClipboard(text: string): Promise<Outcome> {
  // A browser allows the write only during the user's gesture, so nothing is awaited before it there.
  if (isDesktop() && (await tellHost((bridge) => bridge.copyText(text))).ok) return { ok: true };
  try {
    await navigator.clipboard.writeText(text);
    return { ok: true };
  } catch {
    return { ok: copyTextFallback(text) };
  }
}

/** Each program takes the richest form that it knows. The clipboard's own interface has no place for Markdown. */
export async function copyFormattedText(text: string, forms: Readonly<Record<string, string>>): Promise<Outcome> {
  function fill(event: ClipboardEvent) {
    event.preventDefault();
    for (const [type, form] of Object.entries({ "text/plain": text, ...forms })) {
      event.clipboardData?.setData(type, form);
    }
  }
  addEventListener("copy", fill);
  const ok = copyTextFallback(text);
  removeEventListener("copy", fill);
  return ok ? { ok } : copyTextToClipboard(text);
}

/** For pages without the clipboard interface, such as those served over plain HTTP. */
export function copyTextFallback(text: string): boolean {
  if (!globalThis.document?.execCommand) return false;
  const focused = document.activeElement;
  const restoreCaret = rememberCaret();
  const field = Object.assign(document.createElement("textarea"), { value: text, readOnly: true });
  field.style.cssText = "position: fixed; top: 0; left: -9999px";
  // Nothing outside a modal dialog can be selected.
  (focused?.closest("dialog") ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand("copy");
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    restoreCaret();
  }
}

/** The host allows this only right after the shortcut or button: call it from that handler, before any `await`. */
export async function desktopPastePlainText(): Promise<boolean> {
  return (await desktopBridge()?.pastePlainText?.()) === true;
}
