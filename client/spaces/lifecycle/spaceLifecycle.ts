import { conversationList, spaceList } from "../../conversations/list/conversationList.ts";
import { apiCreateSpace, apiDeleteSpace, apiGetSpace, apiLeaveSpace } from "../../core/endpoints/spaces.ts";
import { apiListSpaces } from "../../core/endpoints/startReads.ts";
import { hasErrorCode, hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { Space, SpaceSnapshot } from "../../records/space.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, isConnected } from "../../session/login.ts";
import { applySpaceSnapshot } from "../spaceSnapshot.ts";
import { createSpaceDialog } from "../spaceState.ts";
import { forgetSpace } from "./forgetSpace.ts";

/** The titles that were asked for without a yes or a no coming back, each with the spaces that were there before. */
const unconfirmedSpaces = defineResource("unconfirmedSpaces", "account", () => new Map<string, readonly Space[]>());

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

/** The server cannot tell a repeated request from a new one, so a space whose answer was lost is looked for first. */
async function createSpaceOnce(app: AppRuntime, token: string, title: string): Promise<SpaceSnapshot> {
  const [unconfirmed, userId, wanted] = [app.resource(unconfirmedSpaces), currentUserId(app), title.trim()];
  const before = unconfirmed.get(wanted) ?? app.slice(spaceList).get().spaces;

  async function findMade(): Promise<SpaceSnapshot | undefined> {
    const { spaces = [] } = await apiListSpaces(token);
    const made = spaces.find(
      (space) => space.owner_user_id === userId && space.title === wanted && !before.some(({ id }) => id === space.id),
    );
    return made && apiGetSpace(token, made.id);
  }

  async function create(): Promise<SpaceSnapshot> {
    try {
      return await apiCreateSpace(token, { title });
    } catch (error) {
      if (hasErrorStatus(error, 400, 401, 403, 404, 409, 422)) throw error;
      unconfirmed.set(wanted, before);
      return (await findMade().catch(() => undefined)) ?? Promise.reject(error);
    }
  }

  const snapshot = (unconfirmed.has(wanted) && (await findMade())) || (await create());
  unconfirmed.delete(wanted);
  return snapshot;
}

/** Gone already, or an earlier attempt arrived and only its answer was lost. */
function unlessGone(error: unknown): void {
  if (!hasErrorCode(error, "space_not_found")) throw error;
}
