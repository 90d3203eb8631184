import type { EventEmitter } from "node:events";

/** Emits an event that a listener may cancel. True when none did. */
export function mayProceed(emitter: EventEmitter, name: string, details: object = {}): boolean {
  let prevented = false;
  emitter.emit(name, { ...details, preventDefault: () => (prevented = true) });
  return !prevented;
}
