import { hasServiceState, isExternalServiceChat } from "../../conversations/display/serviceChats.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { isConnected } from "../../session/login.ts";
import {
  refreshServiceChatOnMessage,
  loadAllServiceQueues,
  loadServiceQueuesAnew,
  loadOpenChatQueues,
  loadServiceRequests,
} from "./serviceLoading.ts";
import { openServiceChat, workedChat } from "./serviceState.ts";

const spaceOf = (app: AppRuntime, chatId: string) => {
  const chat = workedChat(app, chatId);
  return chat && (chat.service_state?.space_id || chat.space_id);
};

const readQueuesAgain: RealtimeEventHandler = (app, event) => {
  const { space_id: spaceId } = payloadOf<{ space_id: string }>(event, "space_id");
  // The first queue of a space shows as a new folder.
  if (app.slice(serviceQueues).get().queuesBySpace[spaceId]) void loadServiceQueuesAnew(app, spaceId);
};

/** Keeps what operators see of their clients' chats current. */
export const serviceFollowingParts = {
  effects: [
    {
      id: "serviceQueues.load",
      inputs: (app) => [app.slice(spaceList).get().spaces, app.slice(spaceFolders).get().folders],
      run: (app) => void loadAllServiceQueues(app),
    },
    {
      id: "serviceRequests.load",
      inputs: (app) => [openServiceChat(app)?.id, isConnected(app)],
      run(app) {
        const chat = openServiceChat(app);
        const spaceId = chat && spaceOf(app, chat.id);
        if (chat) void loadServiceRequests(app, chat.id);
        if (spaceId) void loadOpenChatQueues(app, spaceId);
      },
    },
  ],
  events: {
    "service_queue.conversation_updated"(app, event) {
      const { conversation_id: chatId, space_id: spaceId } = payloadOf<{ conversation_id: string; space_id: string }>(
        event,
        "conversation_id",
        "space_id",
      );
      if (chatId === event.conversation_id) refreshServiceChatOnMessage(app, chatId, spaceId);
    },
    "space.folders.updated": readQueuesAgain,
  },
  hears: {
    // A client's words bring a resolved chat back to its queue.
    messageArrived(app, { message }) {
      const spaceId = spaceOf(app, message.conversation_id);
      if (spaceId) refreshServiceChatOnMessage(app, message.conversation_id, spaceId);
    },
  },
  // A colleague has taken or moved it, perhaps in the middle of an answer.
  async explainLoss(app, chat) {
    const isWorked = hasServiceState(chat) && !isExternalServiceChat(chat, userFactsOf(app));
    if (isWorked) app.do.status.setNotice("Чат закрыт: этим обращением теперь занимаются другие сотрудники.");
    return isWorked;
  },
  async catchUp(app, keys) {
    const chat = openServiceChat(app);
    if (keys.has("all") && chat) await loadServiceRequests(app, chat.id);
  },
} satisfies Feature;
