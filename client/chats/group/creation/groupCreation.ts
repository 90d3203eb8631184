import { loadSpaceFolderList } from "../../../conversations/spaceFolders/spaceFolderLoading.ts";
import { apiCreateChannel, apiCreateGroup, apiUploadGroupPhoto } from "../../../core/endpoints/groups.ts";
import { normalizeProfilePhoto } from "../../../core/media/profilePhoto.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { defineResource, type AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin, isConnected } from "../../../session/login.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import { memberSelection } from "../../picker/memberSelection.ts";
import { newGroupForm, type SpaceVisibility } from "../groupState.ts";

const photoChoice = defineResource("groupPhotoChoice", "account", () => ({ latest: null as File | null }));

/** A public group takes everybody in its space, so nobody is picked for it. */
export function selectGroupSpaceType(app: AppRuntime, visibility: SpaceVisibility): void {
  app.slice(newGroupForm).set({ newGroupVisibility: visibility });
  app.slice(memberSelection).set(memberSelection.initial());
  app.do.navigation.openDetailsPanel({ type: visibility === "public" ? "group-create-setup" : "group-create-members" });
}

/** A picture that the server would refuse is refused now, while another can still be chosen. */
export async function setGroupPhotoDraft(app: AppRuntime, file: File): Promise<void> {
  const choice = app.resource(photoChoice);
  choice.latest = file;
  const isAwaited = () =>
    choice.latest === file && app.slice(navigation).get().detailsPanel?.type.startsWith("group-create");
  app.do.status.setErrorText("");
  try {
    const photo = await app.do.status.whileBusy(() => normalizeProfilePhoto(file));
    if (isAwaited()) app.slice(newGroupForm).set({ newGroupAvatarDraft: photo });
  } catch (error) {
    if (isAwaited()) app.do.status.showError(error, "Не удалось подготовить изображение");
  }
}

/** The chat joins the list whatever the user has done meanwhile; it opens only if they are still waiting for it. */
export async function handleCreateGroup(app: AppRuntime): Promise<void> {
  const { status, conversations } = app.do;
  const login = currentLogin(app);
  if (!login || app.slice(statusLine).get().busy) return;
  const messageNavigationIntent = app.do.navigation.beginNavigationIntent();
  const form = app.slice(newGroupForm).get();
  const page = app.slice(navigation).get().detailsPanel;
  const request = {
    title: form.newGroupTitle,
    memberIds: app
      .slice(memberSelection)
      .get()
      .selectedGroupMembers.map(({ id }) => id),
    spaceId: form.newGroupSpaceId,
    spaceFolderId: form.newGroupFolder?.id,
    hideFromSpace: Boolean(form.newGroupFolder),
    spaceGroupVisibility: form.newGroupSpaceId && form.newGroupVisibility,
  };
  const upsertAnswer = conversations.expectConversation();
  status.setErrorText("");

  async function create(token: string) {
    const chat = await (form.newGroupIsChannel ? apiCreateChannel : apiCreateGroup)(token, request);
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
    if (login.isCurrent() && app.do.navigation.isNavigationIntentCurrent(messageNavigationIntent)) {
      status.setErrorText(describeFailure(error, "Не удалось создать группу"));
    }
  }
}
