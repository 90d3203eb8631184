import { apiSendTyping } from "../../core/endpoints/messages.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { findConversation } from "../list/conversationList.ts";

const STARTED_AFTER_MS = 500;
const STOPPED_AFTER_MS = 1800;

/** Tells the others that the user is typing. A signal goes to the chat that was typed in, whichever is open by then. */
export const typingSignal = defineResource("typingSignal", "account", (app) => {
  const timer = createAccountTimer(app);

  function sendTypingSignal(conversationId: string, active: boolean) {
    const session = currentSession(app);
    const type = findConversation(app, conversationId)?.type;
    // In a channel it would name whoever writes in the channel's name.
    if (!session || type === "saved" || type === "channel") return;
    // "Онлайн скрыт", says the status.
    if (session.availabilityStatus?.kind === "away") return;
    // A lost signal harms nobody: the mark expires by itself.
    apiSendTyping(session.accessToken, conversationId, active).catch(() => {});
  }

  return {
    typed(conversationId: string) {
      timer.start(STARTED_AFTER_MS, () => {
        sendTypingSignal(conversationId, true);
        timer.start(STOPPED_AFTER_MS - STARTED_AFTER_MS, () => sendTypingSignal(conversationId, false));
      });
    },
    stop(conversationId: string) {
      timer.cancel();
      sendTypingSignal(conversationId, false);
    },
  };
});

/**
 * What has been refused comes back into the field only after it. Whoever writes on has touched the field by then, and
 * the two texts don't run into one another.
 */
export const pauseOfTyping = () => abortableDelay(1000);
