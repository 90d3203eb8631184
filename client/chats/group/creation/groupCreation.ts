import { conversationList } from "../../../conversations/list/conversationList.ts";
import { loadSpaceFolderList } from "../../../conversations/spaceFolders/spaceFolderLoading.ts";
import { apiCreateChannel, apiCreateGroup, apiUploadGroupPhoto } from "../../../core/endpoints/groups.ts";
import { createOnce, type Listed } from "../../../core/requests/createOnce.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId, isConnected } from "../../../session/login.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import { clearMemberSelection, memberSelection } from "../../picker/memberSelection.ts";
import { newGroupForm, type SpaceVisibility } from "../groupState.ts";

/** A public group takes everybody in its space, so nobody is picked for it. */
export function selectGroupSpaceType(app: AppRuntime, visibility: SpaceVisibility): void {
  app.slice(newGroupForm).set({ newGroupVisibility: visibility });
  clearMemberSelection(app);
  app.do.navigation.openDetailsPanel({ type: visibility === "public" ? "group-create-setup" : "group-create-members" });
}

/** The chat joins the list whatever the user has done meanwhile; it opens only if they are still waiting for it. */
export async function handleCreateGroup(app: AppRuntime): Promise<void> {
  const { status, conversations } = app.do;
  const login = currentLogin(app);
  if (!login || app.slice(statusLine).get().busy) return;
  const messageNavigationIntent = app.do.navigation.beginNavigationIntent();
  const form = app.slice(newGroupForm).get();
  const page = app.slice(navigation).get().detailsPanel;
  const { selectedGroupMembers } = app.slice(memberSelection).get();
  const request = {
    title: form.newGroupTitle,
    memberIds: selectedGroupMembers.map(({ id }) => id),
    spaceId: form.newGroupSpaceId,
    spaceFolderId: form.newGroupFolder?.id,
    hideFromSpace: Boolean(form.newGroupFolder),
    spaceGroupVisibility: form.newGroupSpaceId && form.newGroupVisibility,
  };
  const upsertAnswer = conversations.expectConversation();
  status.setErrorText("");

  async function create(token: string) {
    const type = form.newGroupIsChannel ? "channel" : "group";
    const userId = currentUserId(app);
    const isLike = (chat: ConversationSummary): chat is ConversationSummary & Listed =>
      chat.type === type && chat.owner_user_id === userId && chat.title !== undefined;
    const listed = () => app.slice(conversationList).get().conversations.filter(isLike);
    // With other members it is another group.
    const chat = await createOnce(app, `${type}:${JSON.stringify(request)}`, {
      title: form.newGroupTitle.trim(),
      before: listed(),
      create: () => (type === "channel" ? apiCreateChannel : apiCreateGroup)(token, request),
      list: () => app.do.listLoading.fetchConversationList({ fresh: true }).then(listed),
      adopt: (found) => Promise.resolve(found),
    });
    if (!form.newGroupAvatarDraft) return { chat };
    return apiUploadGroupPhoto(token, chat.id, form.newGroupAvatarDraft).then(
      ({ conversation }) => ({ chat: { ...chat, ...conversation } }),
      (error: unknown) => ({ chat, photoFailure: describeFailure(error, "выберите его ещё раз на странице группы") }),
    );
  }

  try {
    const made = await status.whileBusy(() => create(login.accessToken));
    if (!login.isCurrent()) return;
    upsertAnswer(made.chat);
    if (app.slice(navigation).get().detailsPanel === page) {
      app.do.opening.selectConversation(made.chat.id, { messageNavigationIntent });
    }
    if (form.newGroupFolder && form.newGroupSpaceId) {
      void loadSpaceFolderList(app, form.newGroupSpaceId, true);
      status.setStatusText(`Группа «${made.chat.title}» создана в папке «${form.newGroupFolder.title}».`);
    }
    if ("photoFailure" in made)
      status.setErrorText(`Группа создана, но фото не удалось загрузить: ${made.photoFailure}`);
    if (!isConnected(app)) void app.do.listLoading.refreshConversationListAnew();
  } catch (error) {
    if (login.isCurrent()) status.showFailedAction(error, "Не удалось создать группу");
  }
}
