import { isDesktop } from "../../core/desktop/bridge.ts";
import { writeStored } from "../../core/storage/webStorage.ts";
import { frontDialog } from "../../look/overlays/useFrontDialog.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { navigation } from "../navigation/navigationState.ts";
import {
  currentLayoutMode,
  isAppInBackground,
  layout,
  setInBackground,
  SIDEBAR_WIDTH_KEY,
  SPACES_NAV_EXPANDED_KEY,
} from "./layoutState.ts";

export const windowEffects: readonly Effect[] = [
  { id: "followWindow", inputs: () => [], run: followWindow },
  {
    id: "storeLayout",
    inputs: (app) => [app.slice(layout).get().sidebarWidth, app.slice(layout).get().spacesNavExpanded],
    run(app) {
      const { sidebarWidth, spacesNavExpanded } = app.slice(layout).get();
      writeStored(SIDEBAR_WIDTH_KEY, String(sidebarWidth));
      writeStored(SPACES_NAV_EXPANDED_KEY, String(spacesNavExpanded));
    },
  },
];

function followWindow(app: AppRuntime): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const onResize = () => {
    const wasPhone = app.slice(layout).get().layoutMode === "phone";
    app.slice(layout).set({ layoutMode: currentLayoutMode() });
    // Entering the phone layout shows the list, even with a chat open, unless a dialog or a page stands before the chat.
    const isCovered = frontDialog() || app.slice(navigation).get().detailsPanel;
    if (!wasPhone) app.do.navigation.showPhonePane(isCovered ? "thread" : "list");
  };
  const onFocusChange = () => setInBackground(app, isAppInBackground());
  window.addEventListener("resize", onResize, { signal });
  onResize();
  onFocusChange();
  // On the desktop the host says when its window is in front.
  if (!isDesktop()) {
    window.addEventListener("focus", onFocusChange, { signal });
    window.addEventListener("blur", onFocusChange, { signal });
    document.addEventListener("visibilitychange", onFocusChange, { signal });
  }
  return () => listening.abort();
}
