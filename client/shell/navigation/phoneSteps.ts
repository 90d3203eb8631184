import { calls } from "../../calls/state/callState.ts";
import { conferences } from "../../calls/state/conferences/conferenceState.ts";
import { currentStep, pushDiscussionStep } from "../../conversations/discussions/discussionHistory.ts";
import { openDiscussionState } from "../../conversations/discussions/openDiscussionState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { contextBackLabel, returnContext } from "../../conversations/opening/returnContext.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { navigation, type DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { defineResource, type AppRuntime, type Effect } from "../../runtime/runtime.ts";

// On a phone whatever covers something else is a step in the browser's history, so that the system's Back uncovers it.

/** A chat by its id, or a page. */
type Place = string | DetailsPanel;

interface HistoryEntry {
  /** How many steps it is above the bare chat list. */
  phoneStep?: number;
  /** Where the browser's Forward leads. */
  phoneChat?: string;
}

/** What the chat list, a page or a chat is covered by for a moment. */
const OVERLAYS = "dialog:modal, .popover";

export const phoneSteps: readonly Effect[] = [
  {
    id: "phoneSteps.listen",
    inputs: (app) => [isPhone(app)],
    run: (app) => (isPhone(app) ? app.resource(steps).listen() : undefined),
  },
  {
    id: "phoneSteps.follow",
    inputs: (app) => [isPhone(app), app.slice(navigation).get(), openChatId(app), isCalling(app), discussion(app)],
    run: (app) => void (isPhone(app) && app.resource(steps).follow()),
  },
];

const steps = defineResource("phoneSteps", "device", (app) => {
  /** From the chat list to what is shown, each once: whoever comes back to one has left those after it. */
  let places: readonly Place[] = [];
  /** On the way to another entry by itself. */
  let isMoving = false;
  /** The browser passes over an entry that a page adds before anybody touches it again, so the left ones serve anew. */
  let isGoingBack = false;
  let highest = 0;

  const entry = (): HistoryEntry => history.state ?? {};

  function height(): number {
    places = placesTo(app, places);
    return Number(isSearching(app)) + places.length + overlays().length + Number(isCalling(app));
  }

  /** Brings the history in line with what is shown. */
  function follow() {
    const wanted = height();
    const { phoneStep = 0 } = entry();
    const isInDiscussion = places.at(-1) === openChatId(app) && Boolean(parentOf(app, openChatId(app)));
    const { velmoDiscussion } = currentStep();
    // A discussion is about to make its own entry, or to leave it.
    if (isMoving || (isInDiscussion && velmoDiscussion?.discussionId !== openChatId(app))) return;

    const state = { ...history.state, phoneChat: openChatId(app) };
    if (isInDiscussion && velmoDiscussion && phoneStep < wanted && overlays().length === 0) {
      // It has. One that was opened from the list lacks that of the chat to which it leads back.
      if (phoneStep < wanted - 1) {
        history.replaceState({ ...state, phoneStep: wanted - 1 }, "");
        pushDiscussionStep(velmoDiscussion);
      }
      highest = wanted;
      history.replaceState({ ...history.state, phoneStep: wanted }, "");
    } else if (wanted < phoneStep || (isGoingBack && phoneStep < wanted && wanted <= highest)) {
      isMoving = true;
      history.go(wanted - phoneStep);
    } else {
      for (let step = phoneStep + 1; step <= wanted; step++) {
        highest = step;
        history.pushState({ ...state, phoneStep: step }, "");
      }
    }
  }

  function onPopState(event: PopStateEvent) {
    // Nobody has gone anywhere.
    if (isMoving) event.stopImmediatePropagation();
    const { phoneStep = 0, phoneChat = "" } = entry();
    const left = height() - phoneStep;
    if (!isMoving && left > 0) {
      isGoingBack = true;
      for (let step = 0; step < left; step++) stepBack(app, (places = placesTo(app, places)));
    } else if (!isMoving && left < 0 && findConversation(app, phoneChat)) {
      void app.do.opening.openListConversation(phoneChat);
    }
    isMoving = false;
    // What has declined to go, or is gone itself, leaves the history to be put right.
    setTimeout(follow);
  }

  return {
    follow,
    listen() {
      const listening = new AbortController();
      const { signal } = listening;
      addEventListener("popstate", onPopState, { signal, capture: true });
      for (const touch of ["pointerdown", "keydown"]) {
        addEventListener(touch, ({ isTrusted }) => isTrusted && (isGoingBack = false), { signal, capture: true });
      }
      // Every dialog and menu stands in the body.
      const observer = new MutationObserver(follow);
      observer.observe(document.body, { childList: true });
      return () => {
        listening.abort();
        observer.disconnect();
        isMoving = false;
      };
    },
  };
});

function placesTo(app: AppRuntime, before: readonly Place[]): readonly Place[] {
  const { phonePane, phoneReturnPane, detailsPanel } = app.slice(navigation).get();
  const chatId = openChatId(app);
  if (!detailsPanel && (phonePane === "list" || !chatId)) return [];
  const place = detailsPanel ?? chatId;
  const known = before.findIndex((other) => JSON.stringify(other) === JSON.stringify(place));
  if (known >= 0) return before.slice(0, known + 1);
  // What lies under a page that was open before the window became narrow, and under any discussion.
  const below = detailsPanel ? before.length === 0 && phoneReturnPane === "thread" && chatId : parentOf(app, chatId);
  return [...before, ...(below && before.at(-1) !== below ? [below] : []), place];
}

/** As the screen's own ways back do, of which Escape is one. */
function stepBack(app: AppRuntime, places: readonly Place[]): void {
  const { detailsPanel, phonePane } = app.slice(navigation).get();
  const earlier = places.slice(0, -1);
  const page = earlier.at(-1);
  const chatId = openChatId(app);
  const overlay = overlays().at(-1);
  if (overlay) pressEscape(overlay);
  // A call is not left by the way.
  else if (isCalling(app)) return;
  else if (detailsPanel) {
    if (pressEscape(document.querySelector(".editPane > *"))) return;
    if (typeof page === "object") app.do.navigation.openDetailsPanel(page);
    else app.do.navigation.closeDetailsPanel();
  } else if (phonePane === "list") app.slice(navigation).set({ sidebarQuery: "" });
  // Its own step in the history leads back to its post.
  else if (parentOf(app, chatId)) return;
  else if (contextBackLabel(app.slice(returnContext).get(), chatId)) void app.do.returns.goBackFromChat();
  else {
    const chat = earlier.findLast(
      (place) => typeof place === "string" && findConversation(app, place) && !parentOf(app, place),
    );
    if (typeof chat === "string") app.do.opening.selectConversation(chat);
    else app.do.navigation.phoneThreadBack();
  }
}

/** Tells whether somebody has heard it. */
function pressEscape(target: Element | null): boolean {
  const key = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
  return target?.dispatchEvent(key) === false;
}

/** Where a discussion belongs; none for any other chat. */
function parentOf(app: AppRuntime, chatId: string): string | undefined {
  return findConversation(app, chatId)?.discussion?.parent_conversation_id;
}

function overlays(): Element[] {
  return [...document.querySelectorAll(OVERLAYS)];
}

function isSearching(app: AppRuntime): boolean {
  return app.slice(navigation).get().sidebarQuery !== "";
}

function isCalling(app: AppRuntime): boolean {
  const { activeCallId, callMinimized } = app.slice(calls).get();
  return !callMinimized && (activeCallId || app.slice(conferences).get().activeConferenceId) !== "";
}

function openChatId(app: AppRuntime): string {
  return app.slice(openConversation).get().activeConversationId;
}

/** A discussion makes an entry of its own as soon as it is known here. */
function discussion(app: AppRuntime): object | null {
  return app.slice(openDiscussionState).get().shownDiscussion;
}

function isPhone(app: AppRuntime): boolean {
  return app.slice(layout).get().layoutMode === "phone";
}
