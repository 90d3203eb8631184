import type { IpcRenderer } from "electron";
import type { DesktopBridge, DesktopEvent } from "../../shared/desktop/bridge.ts";
import {
  CANCEL_OFFICE_SAVE_CHANNEL,
  CLIPBOARD_HAS_FILES_CHANNEL,
  EVENT_CHANNEL,
  INVOKE_CHANNELS,
  type InvokeMember,
  ROOM_CHANNEL,
  SESSION_CHANNEL,
  WINDOW_ARGUMENTS,
} from "./channels.ts";
import type { PasteGestures } from "./pasteGestures.ts";

export type PageChannels = Pick<IpcRenderer, "invoke" | "send" | "sendSync" | "on">;

/** The one object through which a page reaches the host. Arguments pass unchanged; the host checks them. */
export function createDesktopBridge(ipc: PageChannels, argv: string[], gestures: PasteGestures): DesktopBridge {
  const argument = (prefix: string) => argv.find((text) => text.startsWith(prefix))?.slice(prefix.length) ?? "";
  const requests = Object.fromEntries(
    Object.entries(INVOKE_CHANNELS).map(([member, channel]) => [
      member,
      (...values: unknown[]) => ipc.invoke(channel, ...values),
    ]),
  ) as unknown as Pick<DesktopBridge, InvokeMember>;

  return {
    ...requests,
    room: {
      active: argument(WINDOW_ARGUMENTS.roomMode) === "1",
      request: (action, input) => ipc.invoke(ROOM_CHANNEL, action, input),
    },
    apiBaseUrl: argument(WINDOW_ARGUMENTS.apiBase),
    realtimeBaseUrl: argument(WINDOW_ARGUMENTS.realtimeBase),
    publicAppUrl: argument(WINDOW_ARGUMENTS.publicAppUrl),
    readSession: () => ipc.sendSync(SESSION_CHANNEL, "read"),
    writeSession: (value) => ipc.sendSync(SESSION_CHANNEL, "write", value),
    cancelOfficeSave: (id) => ipc.send(CANCEL_OFFICE_SAVE_CHANNEL, id),
    pastePlainText: async () => gestures.plainPaste.use() && requests.pastePlainText(),
    hasClipboardFiles: () => gestures.paste.isRecent() && ipc.sendSync(CLIPBOARD_HAS_FILES_CHANNEL) === true,
    readClipboardFiles: async () => (gestures.paste.use() ? requests.readClipboardFiles() : []),
    subscribe: createSubscribe(ipc),
  };
}

function createSubscribe(ipc: PageChannels): DesktopBridge["subscribe"] {
  const subscriptions = new Set<{ handler: (event: DesktopEvent) => void }>();
  // A link of a cold start arrives when the page has loaded, which can be before the page listens.
  const heldLinks: DesktopEvent[] = [];

  function deliver(event: DesktopEvent): void {
    if (subscriptions.size === 0 && event.channel === "deep-link") heldLinks.push(event);
    for (const { handler } of subscriptions) handler(event);
  }

  ipc.on(EVENT_CHANNEL, (_event, event: DesktopEvent) => deliver(event));
  return (handler) => {
    const subscription = { handler };
    subscriptions.add(subscription);
    // Not at once: all who subscribe in this turn get the links, and each has its remover by then.
    queueMicrotask(() => heldLinks.splice(0).forEach(deliver));
    return () => void subscriptions.delete(subscription);
  };
}
