import { isDesktop } from "../../core/desktop/bridge.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

const HEAD_START_MS = 300;
const MUTE_TAB_DELAY_MS = 1500;
/** Longer than any of them waits. */
const CLAIM_MS = 5000;

/** Of a browser's tabs one tells of a message: the one in front, which may show it already, else one behind. */
export async function isTellingTab(app: AppRuntime, messageId: string): Promise<boolean> {
  if (isDesktop() || !navigator.locks) return true;
  if (app.slice(layout).get().isBackground) {
    // A page that nobody has touched since it was loaded may make no sound.
    const isMute = navigator.userActivation?.hasBeenActive === false;
    await abortableDelay(isMute ? MUTE_TAB_DELAY_MS : HEAD_START_MS);
  }
  const { promise, resolve } = Promise.withResolvers<boolean>();
  navigator.locks
    .request(`velmo.told.${messageId}`, { ifAvailable: true }, (lock) => {
      resolve(lock !== null);
      return lock ? abortableDelay(CLAIM_MS) : undefined;
    })
    .catch(() => resolve(true));
  return promise;
}
