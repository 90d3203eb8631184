import { EventEmitter } from "node:events";

type Handler = (event: object, ...values: unknown[]) => unknown;

class IpcMain extends EventEmitter {
  readonly #handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.#handlers.set(channel, handler);
  }

  // The rest is for the stand-in itself.

  async invoke(event: object, channel: string, values: unknown[]): Promise<unknown> {
    try {
      const handler = this.#handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      return await handler(event, ...values);
    } catch (cause) {
      throw new Error(`Error invoking remote method '${channel}': ${cause}`, { cause });
    }
  }

  /** Settles when a listener sets `returnValue`, however late. */
  emitAndWait(event: object, channel: string, values: unknown[]): Promise<unknown> {
    return new Promise((resolve) => {
      if (!this.emit(channel, Object.defineProperty(event, "returnValue", { set: resolve }), ...values))
        resolve(undefined);
    });
  }
}

export const ipcMain = new IpcMain();
