import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { CommentTarget } from "../../core/links/appLinks.ts";
import { readConversationIdFromUrl } from "../../core/links/linkReaders.ts";
import { CONVERSATION_PARAMETERS, MESSAGE_PARAMETERS } from "../../core/links/messageLinksRules.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { DetailsPage } from "../contributions.ts";
import { layout } from "../layout/layoutState.ts";
import {
  linkTarget,
  navigation,
  type DetailsPanel,
  type DetailsPanelType,
  type ListPart,
  type OpenDialog,
  type PhonePane,
  type SidebarFilter,
  type SidePage,
  type SidebarScope,
} from "./navigationState.ts";

export interface NavigationHandlers {
  /** Voids every earlier navigation. Asynchronous ones go on after a wait only while their intent is current. */
  beginNavigationIntent(): number;
  beginMessageNavigation(conversationId: string, messageId: string, comment?: CommentTarget): number;
  isNavigationIntentCurrent(intent: number): boolean;
  /** Replaces a page that is already shown, without that page's clean-up. */
  openDetailsPanel(panel: DetailsPanel): void;
  closeDetailsPanel(): void;
  /** The user goes somewhere: whatever covers the main panel steps aside if it can. */
  closeSidePanels(): void;
  /** Does nothing outside the phone layout. */
  showPhonePane(pane: PhonePane): void;
  showSidePage(page: SidePage | null): void;
  /** Null closes the one that is open. */
  showDialog(dialog: OpenDialog | null): void;
  setSidebarQuery(query: string): void;
  /** For whoever goes to a part of the chat list, by default to all of it. A search ends. */
  showInList(part?: Partial<ListPart>): void;
  /** For a list that turns by itself, as when its folder is gone. What is typed above it stays. */
  turnList(part: Partial<ListPart>): void;
  selectSidebarFilter(filter: SidebarFilter): void;
  selectSidebarScope(scope: SidebarScope): void;
  showChatList(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    navigation: NavigationHandlers;
  }
  interface Announcements {
    /** `toList`: the user only turns to another part of the chat list. */
    sidePanelsClosing: { toList: boolean };
  }
}

export function findDetailsPage(app: AppRuntime, type: DetailsPanelType): DetailsPage<DetailsPanelType> | undefined {
  const owner = app.features.find((feature) => feature.detailsPages?.[type]);
  return owner?.detailsPages?.[type] as DetailsPage<DetailsPanelType> | undefined;
}

export function createNavigationHandlers(app: AppRuntime): NavigationHandlers {
  const place = app.slice(navigation);
  const target = app.slice(linkTarget);
  const isPhone = () => app.slice(layout).get().layoutMode === "phone";
  // Never reset, so the intents of the previous account stay void.
  let currentIntent = 0;

  function closeSidePanels(toList = false) {
    place.set({ sidePage: null });
    announce(app, "sidePanelsClosing", { toList });
  }

  function showPhonePane(phonePane: PhonePane) {
    if (isPhone()) place.set({ phonePane });
  }

  function showInList(part: Partial<ListPart> = {}) {
    place.set({ sidebarFilter: "all", sidebarScope: null, ...part, sidebarQuery: "" });
  }

  function selectInList(part: Partial<ListPart>) {
    closeSidePanels(true);
    app.do.navigation.closeDetailsPanel();
    showInList(part);
  }

  return {
    beginNavigationIntent() {
      // The one that follows the link leaves it there, for a reload.
      if (!target.get().linkConversationId) forgetLinkInAddress();
      target.set({ linkConversationId: "", linkMessageId: "" });
      return ++currentIntent;
    },
    beginMessageNavigation(linkConversationId, linkMessageId, comment) {
      const linkDiscussion = CHANNELS_ENABLED && comment?.discussionId ? comment : null;
      target.set({ linkConversationId, linkMessageId, linkDiscussion, linkNavigationIntent: ++currentIntent });
      return currentIntent;
    },
    isNavigationIntentCurrent: (intent) => intent === currentIntent,
    closeSidePanels: () => closeSidePanels(),
    openDetailsPanel(detailsPanel) {
      closeSidePanels();
      place.set({ detailsPanel });
    },
    closeDetailsPanel() {
      const { detailsPanel } = place.get();
      if (!detailsPanel) return;
      findDetailsPage(app, (detailsPanel as { type: DetailsPanelType }).type)?.onClose?.(app, detailsPanel);
      place.set({ detailsPanel: null });
    },
    showPhonePane,
    showSidePage: (sidePage) => place.set({ sidePage }),
    showDialog: (dialog) => place.set({ dialog }),
    setSidebarQuery: (sidebarQuery) => place.set({ sidebarQuery }),
    showInList,
    turnList: (part) => place.set(part),
    selectSidebarFilter: (sidebarFilter) => selectInList({ sidebarFilter }),
    selectSidebarScope: (sidebarScope) => selectInList({ sidebarScope }),
    showChatList() {
      const { sidebarFilter } = place.get();
      place.set({ sidePage: null });
      showInList({ sidebarFilter: sidebarFilter === "calls" ? "all" : sidebarFilter });
      showPhonePane("list");
    },
  };
}

/** Once the user is elsewhere, it would lead back to that message with every reload. */
function forgetLinkInAddress(): void {
  if (!readConversationIdFromUrl()) return;
  const url = new URL(location.href);
  for (const name of [...CONVERSATION_PARAMETERS, ...MESSAGE_PARAMETERS, "discussionId", "commentId"])
    url.searchParams.delete(name);
  history.replaceState(history.state, "", url);
}
