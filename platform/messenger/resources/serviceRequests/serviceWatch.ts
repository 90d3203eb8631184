import type { Messenger } from "../../messenger.ts";
import { announceService, followSpace, noteMessage } from "./serviceCourse.ts";
import { activeRequests, isServiceChat, queueOf, worstSlaState } from "./storedService.ts";

const ROUND_MS = 30_000;
const MINUTE = 60_000;

/** Follows what changes a service chat from outside: messages, the settings of its space, and time. */
export function serviceWatch(messenger: Messenger): void {
  const { organisation, happenings, closing } = messenger;
  /** What the operators were last told of each chat's terms. */
  const toldStates = new Map<string, string>();

  happenings.on("posted", (conversation, message) => {
    if (isServiceChat(conversation) && noteMessage(organisation, conversation, message)) {
      announceService(messenger, conversation);
    }
  });

  happenings.on("spaceChanged", (space) => followSpace(messenger, space));

  function lookRound() {
    for (const chat of organisation.conversations.values()) {
      if (!isServiceChat(chat) || chat.service.status === "resolved") continue;
      const { service } = chat;
      const queue = queueOf(organisation.spaces.get(service.spaceId), service);
      const isForgotten =
        queue &&
        service.requests.length > 0 &&
        activeRequests(service).length === 0 &&
        service.waitingSince === undefined &&
        Date.now() - chat.lastPostedAt > queue.queue.autoclose_inactivity_minutes * MINUTE;
      if (isForgotten) service.status = "resolved";
      const state = worstSlaState(service, queue);
      const told = toldStates.get(chat.id) ?? state;
      toldStates.set(chat.id, state);
      if (isForgotten || told !== state) announceService(messenger, chat);
    }
  }

  lookRound();
  const timer = setInterval(lookRound, ROUND_MS).unref();
  closing.addEventListener("abort", () => clearInterval(timer));
}
