import { conversationList, spaceList } from "../../conversations/list/conversationList.ts";
import { expectFarewell } from "../../conversations/opening/expectFarewell.ts";
import {
  apiCreateSpace,
  apiDeleteSpace,
  apiGetSpace,
  apiLeaveSpace,
  apiListSpaces,
} from "../../core/endpoints/spaces.ts";
import { hasErrorCode } from "../../core/requests/ApiRequestError.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { SpaceSnapshot } from "../../records/space.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { createOnce } from "../../core/requests/createOnce.ts";
import { applySpaceSnapshot } from "../spaceSnapshot.ts";
import { forgetSpace } from "./forgetSpace.ts";

/** Rejects, for the dialog to say why. */
export async function handleCreateSpace(app: AppRuntime, title: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const snapshot = await createSpaceOnce(app, login.accessToken, title);
  if (!login.isCurrent()) return;
  app.do.navigation.showDialog(null);
  app.do.spaces.openSpaceSettings(snapshot.space.id);
  applySpaceSnapshot(app, snapshot);
}

export async function handleLeaveSpace(app: AppRuntime, spaceId: string): Promise<void> {
  const { status } = app.do;
  const login = currentLogin(app);
  if (app.slice(statusLine).get().busy) return;
  status.setErrorText("");
  try {
    await giveUpSpace(app, spaceId, apiLeaveSpace);
  } catch (error) {
    if (login?.isCurrent()) status.showFailedAction(error, "Не удалось покинуть пространство");
  }
}

/** Rejects, for the dialog to say why. */
export function handleDeleteSpace(app: AppRuntime, spaceId: string): Promise<void> {
  return giveUpSpace(app, spaceId, apiDeleteSpace);
}

async function giveUpSpace(
  app: AppRuntime,
  spaceId: string,
  request: (token: string, spaceId: string) => Promise<unknown>,
): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const chats = app
    .slice(conversationList)
    .get()
    .conversations.filter((chat) => chat.space_id === spaceId);
  const removeChats = expectFarewell(
    app,
    chats.flatMap((chat) => (chat.space_link_id ? [] : chat.id)),
  );
  await app.do.status.whileBusy(() => request(login.accessToken, spaceId).catch(unlessGone));
  if (!login.isCurrent()) return;
  removeChats();
  forgetSpace(app, spaceId);
  void app.do.listLoading.refreshConversationListAnew();
}

function createSpaceOnce(app: AppRuntime, token: string, title: string): Promise<SpaceSnapshot> {
  const [userId, wanted] = [currentUserId(app), title.trim()];
  // Another title is another space.
  return createOnce(app, `space:${wanted}`, {
    title: wanted,
    before: app.slice(spaceList).get().spaces,
    create: () => apiCreateSpace(token, { title }),
    list: async () => ((await apiListSpaces(token)).spaces ?? []).filter((space) => space.owner_user_id === userId),
    adopt: ({ id }) => apiGetSpace(token, id),
  });
}

/** Gone already, or an earlier attempt arrived and only its answer was lost. */
function unlessGone(error: unknown): void {
  if (!hasErrorCode(error, "space_not_found")) throw error;
}
