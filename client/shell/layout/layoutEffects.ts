import { openConversation } from "../../conversations/history/openConversation.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { writeStored } from "../../core/storage/webStorage.ts";
import { afterPaint } from "../../runtime/afterPaint.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { settlePhonePane } from "../navigation/phonePane.ts";
import {
  currentLayoutMode,
  isAppInBackground,
  layout,
  SIDEBAR_WIDTH_KEY,
  SPACES_NAV_EXPANDED_KEY,
} from "../../frame/layout/layoutState.ts";

export const layoutEffects: readonly Effect[] = [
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
  {
    id: "settlePhonePane",
    inputs: (app) => [isPhone(app), app.slice(navigation).get(), hasOpenChat(app)],
    run(app) {
      if (isPhone(app)) app.slice(navigation).set((place) => ({ phonePane: settlePhonePane(place, hasOpenChat(app)) }));
    },
  },
];

function isPhone(app: AppRuntime): boolean {
  return app.slice(layout).get().layoutMode === "phone";
}

function hasOpenChat(app: AppRuntime): boolean {
  return app.slice(openConversation).get().activeConversationId !== "";
}

function followWindow(app: AppRuntime): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const onResize = () => {
    const layoutMode = currentLayoutMode();
    const focused = document.activeElement;
    const isSearching = focused instanceof HTMLInputElement && focused.closest(".sidebar") !== null;
    const wasPhone = isPhone(app);
    // Whoever is writing, in a chat or in the search, goes on with that.
    if (layoutMode === "phone" && !wasPhone && (isSearching || focused?.closest(".mainPanel"))) {
      app.slice(navigation).set({ phonePane: isSearching ? "list" : "thread" });
    }
    app.slice(layout).set({ layoutMode });
    // The chat that is there again takes the focus.
    if (layoutMode !== "phone" && wasPhone && isSearching) void afterPaint().then(() => focused.focus());
  };
  const onFocusChange = () => app.slice(layout).set({ isBackground: isAppInBackground() });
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
