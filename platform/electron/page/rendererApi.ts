import type { HostLine } from "./hostLine.ts";
import type { WorldLink } from "./worldLink.ts";

/** What `require("electron")` gives a preload script. Its source runs in the preload's world, so it stands alone. */
export function createRendererApi(host: HostLine, link: WorldLink) {
  type Listener = (event: object, ...values: unknown[]) => void;
  let listeners: { channel: string; listener: Listener; once: boolean }[] = [];

  host.onChannel = (channel, values) => {
    const due = listeners.filter((entry) => entry.channel === channel);
    listeners = listeners.filter((entry) => !(entry.once && due.includes(entry)));
    for (const { listener } of due) listener({}, ...values);
  };

  return {
    contextBridge: { exposeInMainWorld: (name: string, api: unknown) => void link.call("expose", name, api) },
    ipcRenderer: {
      invoke: (...values: unknown[]) => host.ask("invoke", ...values),
      send: (...values: unknown[]) => host.tell("send", ...values),
      sendSync: (...values: unknown[]) => host.askNow("sendSync", ...values),
      on: (channel: string, listener: Listener) => void listeners.push({ channel, listener, once: false }),
      once: (channel: string, listener: Listener) => void listeners.push({ channel, listener, once: true }),
      removeListener(channel: string, listener: Listener) {
        listeners = listeners.filter((entry) => entry.channel !== channel || entry.listener !== listener);
      },
    },
  };
}
