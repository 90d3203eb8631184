import { desktopOpenExternal } from "../../../core/desktop/bridge.ts";

/** Where the user meets the identity provider: the system's browser on the desktop, else a popup. */
export interface ProviderWindow {
  /** Has to be called inside the user's click, before the address is known, or the browser blocks the popup. */
  prepare(): void;
  /** False when nothing could be opened. */
  show(address: string): Promise<boolean>;
  close(): void;
}

// A window of its own, not a tab: behind a tab this page would be hidden, and stop asking for the result.
const POPUP_FEATURES = "popup,width=520,height=720";

export function createProviderWindow(desktop: boolean): ProviderWindow {
  if (desktop)
    return { prepare() {}, close() {}, show: async (address) => (await desktopOpenExternal(address)).ok === true };

  let popup: Window | null = null;
  return {
    prepare() {
      popup?.close();
      popup = window.open("about:blank", "_blank", POPUP_FEATURES);
      if (popup) popup.opener = null;
    },
    async show(address) {
      if (!popup || popup.closed) return false;
      popup.location.replace(address);
      return true;
    },
    close() {
      popup?.close();
      popup = null;
    },
  };
}
