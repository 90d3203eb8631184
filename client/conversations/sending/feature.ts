import type { Effect, Feature } from "../../runtime/runtime.ts";
import { createForwardingHandlers, type ForwardingHandlers } from "../forwarding/forwardingHandlers.ts";
import { openConversation } from "../history/openConversation.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { clearStoredOutbox, outbox } from "./outbox.ts";
import { createSendingHandlers } from "./sendingHandlers.ts";

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    forwarding: ForwardingHandlers;
  }
}

/** A page of history may bring what seemed to have failed, and an emptied history must not hide what has. */
const followOpenWindow: Effect = {
  id: "sending.openWindow",
  inputs: (app) => [app.slice(openConversation).get().openWindow.messages],
  run(app) {
    const { conversationId, messages } = app.slice(openConversation).get().openWindow;
    const unsent = app.resource(outbox);
    if (unsent.messagesOf(conversationId).length === 0) return;
    for (const message of messages) unsent.settle(message);
    for (const message of unsent.messagesOf(conversationId)) {
      if (!messages.findLast(({ id }) => id === message.id)) app.do.messages.upsertMessage(message);
    }
  },
};

const followOtherTabs: Effect = {
  id: "sending.otherTabs",
  inputs: (app) => [app.account],
  run(app) {
    if (!app.account) return;
    const unsent = app.resource(outbox);
    const follow = (event: StorageEvent) => app.resource(outbox) === unsent && unsent.follow(event);
    window.addEventListener("storage", follow);
    return () => window.removeEventListener("storage", follow);
  },
};

export const sendingFeature: Feature = {
  handlers: {
    sending: createSendingHandlers,
    // Part of the start: a comment that is typed while its code loads would go to the chat that one forwards from.
    forwarding: createForwardingHandlers,
  },
  effects: [followOpenWindow, followOtherTabs],
  hears: {
    conversationRemoved(app, { conversationId, isGivenUp }) {
      const unsent = app.resource(outbox);
      for (const message of unsent.messagesOf(conversationId)) {
        if (isGivenUp) unsent.withdraw(message.id);
        // It may have been refused for the chat's sake, before word of that came.
        else if (message.refused) unsent.patch(requestIdOf(message), { delivery_status: "failed", refused: false });
      }
    },
  },
  forgetUser: clearStoredOutbox,
  unsent: async (app) => (await import("./countUnsent.ts")).countUnsent(app),
};
