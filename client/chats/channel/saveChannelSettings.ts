import { openConversation } from "../../conversations/history/openConversation.ts";
import { apiUpdateChannelSettings } from "../../core/endpoints/groups.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { groupDetailsState, storeGroupDetails } from "../group/groupState.ts";

export type ChannelSettings = Required<Parameters<typeof apiUpdateChannelSettings>[2]>;

/** Rejects, for the form to say why. */
export async function saveChannelSettings(app: AppRuntime, channelId: string, settings: ChannelSettings) {
  const login = currentLogin(app);
  if (!login) return;
  const upsertAnswer = app.do.conversations.expectConversation();
  const { conversation } = await apiUpdateChannelSettings(login.accessToken, channelId, settings).catch((error) => {
    // Without the newer revision, every further attempt would be refused as well.
    if (hasErrorStatus(error, 409)) {
      void app.do.listLoading.refreshConversationListAnew({ fresh: true });
      void app.do.groupActions.followGroupChange();
    }
    throw error;
  });
  if (!login.isCurrent()) return;
  const { groupDetails } = app.slice(groupDetailsState).get();
  // A channel that the user only manages is not in the list: its page has the record.
  if (groupDetails?.conversation.id === channelId) {
    storeGroupDetails(app, { ...groupDetails, conversation }, upsertAnswer);
  } else upsertAnswer(conversation);
  if (app.slice(openConversation).get().activeConversationId === channelId) {
    void app.do.history.refreshConversationMessages({ fresh: true });
  }
}
