// The host answers these only right after a paste by the user: call them from the paste handler, before any `await`.
import { askHost, desktopBridge } from "./bridge.ts";
import type { PastedFiles } from "./clipboardReply.ts";

const FAILED_TEXT = "Не удалось вставить файлы из буфера. Добавьте их через меню «Вложения».";

export function desktopHasClipboardFiles(): boolean {
  try {
    return desktopBridge()?.hasClipboardFiles() === true;
  } catch {
    return false;
  }
}

export async function desktopReadClipboardFiles(): Promise<PastedFiles> {
  if (!desktopBridge()?.readClipboardFiles) return { files: [], error: "" };
  const reply = await askHost((bridge) => bridge.readClipboardFiles(), []);
  const code = await import("./clipboardReply.ts").catch(() => null);
  return code?.readClipboardReply(reply) ?? { files: [], error: FAILED_TEXT };
}
