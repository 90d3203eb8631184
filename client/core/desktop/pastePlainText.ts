import { desktopBridge } from "./bridge.ts";

/** The host allows this only right after the shortcut or button: call it from that handler, before any `await`. */
export async function desktopPastePlainText(): Promise<boolean> {
  return (await desktopBridge()?.pastePlainText?.()) === true;
}
