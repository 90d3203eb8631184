import { conversationList, spaceList } from "../../conversations/list/conversationList.ts";
import { apiCreateSpace, apiDeleteSpace, apiGetSpace, apiLeaveSpace } from "../../core/endpoints/spaces.ts";
import { apiListSpaces } from "../../core/endpoints/startReads.ts";
import { hasErrorCode } from "../../core/requests/ApiRequestError.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { SpaceSnapshot } from "../../records/space.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, isConnected } from "../../session/login.ts";
import { createOnce, unansweredOf } from "../createOnce.ts";
import { applySpaceSnapshot } from "../spaceSnapshot.ts";
import { createSpaceDialog } from "../spaceState.ts";
import { forgetSpace } from "./forgetSpace.ts";

/** Rejects, for the dialog to say why. */
export async function handleCreateSpace(app: AppRuntime): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const dialog = app.slice(createSpaceDialog);
  const snapshot = await createSpaceOnce(app, login.accessToken, dialog.get().title);
  if (!login.isCurrent()) return;
  dialog.set(createSpaceDialog.initial());
  app.do.spaces.openSpaceSettings(snapshot.space.id);
  applySpaceSnapshot(app, snapshot);
}

export async function handleLeaveSpace(app: AppRuntime, spaceId: string): Promise<void> {
  const { status, listLoading } = app.do;
  const login = currentLogin(app);
  if (!login || app.slice(statusLine).get().busy) return;
  status.setErrorText("");
  try {
    await status.whileBusy(() => apiLeaveSpace(login.accessToken, spaceId).catch(unlessGone));
    if (!login.isCurrent()) return;
    forgetSpace(app, spaceId);
    if (!isConnected(app)) void listLoading.refreshConversationListAnew({ preserveActiveConversation: false });
  } catch (error) {
    if (login.isCurrent()) status.showFailedAction(error, "Не удалось покинуть пространство");
  }
}

/** Rejects, for the dialog to say why. */
export async function handleDeleteSpace(app: AppRuntime, spaceId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  await apiDeleteSpace(login.accessToken, spaceId).catch(unlessGone);
  if (!login.isCurrent()) return;
  forgetSpace(app, spaceId);
  for (const entry of app.slice(conversationList).get().conversations) {
    if (entry.space_id !== spaceId) continue;
    // The chat that a link opens outlives the space, and so does its draft.
    if (entry.space_link_id) app.do.conversations.removeFromList(entry.id);
    else app.do.opening.removeConversationLocally(entry.id);
  }
  void app.do.listLoading.refreshConversationListAnew();
}

function createSpaceOnce(app: AppRuntime, token: string, title: string): Promise<SpaceSnapshot> {
  const [userId, wanted] = [currentUserId(app), title.trim()];
  // Another title is another space.
  return createOnce(unansweredOf(app, `space:${wanted}`), {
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
