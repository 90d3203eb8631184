import { type ChosenPhoto, useKeptPhoto } from "../../conversations/drafts/useKeptPhoto.ts";
import { apiListBridges, apiRotateBridgeToken, apiUploadBridgePhoto } from "../../core/endpoints/serviceBridges.ts";
import { normalizeProfilePhoto } from "../../core/media/profilePhoto.ts";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { useIsShown } from "../../frame/forms/useIsShown.ts";
import { useTellFailure } from "../../frame/forms/useTellFailure.ts";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import type { BridgeProvider, BridgeRecord, ServiceBridge } from "../../records/serviceBridge.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { ServerData } from "../../session/useServerData.ts";
import { unansweredOf } from "../../core/requests/createOnce.ts";
import type { Centre } from "../contactCentre/centre.ts";
import { madeFolder } from "../contactCentre/FolderChoice.tsx";
import { currentPick } from "../contactCentre/folderPickRules.ts";
import { changeQueues, useFolderMaker } from "../contactCentre/queueRequests.ts";
import type { WebChatForm } from "../webChat/webChatConfigRules.ts";
import { bridgeFormOf, bridgeSettings, validateBridgeForm, type BridgeForm } from "./bridgeFormRules.ts";
import { bridgeKindLabel } from "./bridgeTexts.ts";
import { storeBridge } from "./storeBridge.ts";

export interface BridgeEditorProps {
  readonly centre: Centre;
  readonly bridges: ServerData<ServiceBridge[]>;
  /** None for a new one. */
  readonly opened: ServiceBridge | undefined;
  onClose(): void;
}

/** Its photo is a logo that waits for the connection which is still to be made. */
interface TypedBridge extends Omit<BridgeForm, "webChat">, ChosenPhoto {}

interface Making {
  /** As the server answered last: a save may make the connection, and fail at a later step. */
  readonly made: ServiceBridge;
  /** In memory until the form is closed, and nowhere else: it may come when its page has been left. */
  readonly apiToken: string;
}

export function useBridgeForm({ centre, bridges, opened, onClose }: BridgeEditorProps) {
  const { folders, queues, reload } = centre;
  const { spaceId } = centre.facts;
  const app = useApp();
  const { account } = app;
  const formName = `bridge:${spaceId}:${opened?.id ?? ""}`;
  const listed = (one = opened) => bridges.data?.find(({ id }) => id === one?.id) ?? one;
  const record: Partial<BridgeForm> = opened ? bridgeFormOf(listed(), queues) : {};
  const draft = useOldTyped<TypedBridge>(formName, record, "botToken", "webhookToken", "identitySecret");
  const webChat = useOldTyped<WebChatForm>(`${formName}:webChat`, record.webChat);
  const making = useOldTyped<Making>(`page:${formName}`);
  const keptLogo = useKeptPhoto(draft);
  const { photo: pendingLogo = null, photoPlace: _, ...touched } = draft.typed;
  const saving = useFormRequest("Не удалось сохранить подключение", draft);
  const upload = useFormRequest("Не удалось загрузить картинку webchat", useTellFailure());
  const rotation = useFormRequest("Не удалось ротировать API-токен", making);
  const makeFolder = useFolderMaker(spaceId);
  const { apiToken = "" } = making.typed;
  const isShown = useIsShown();
  const bridge = listed(making.typed.made);
  const stored = bridgeFormOf(bridge, queues);
  const form: BridgeForm = { ...stored, ...touched, webChat: { ...stored.webChat, ...webChat.typed } };
  const queue = currentPick(folders, form.queue);
  const archive = currentPick(folders, form.archive);

  function forget() {
    keptLogo.forget();
    webChat.forget();
    making.forget();
  }

  function close() {
    forget();
    // Whatever is made after this is another connection.
    unansweredOf(app, formName).length = 0;
    onClose();
  }

  function list(saved: ServiceBridge) {
    making.type({ made: saved });
    bridges.change((held) =>
      held.some(({ id }) => id === saved.id)
        ? held.map((one) => (one.id === saved.id ? saved : one))
        : [...held, saved],
    );
  }

  function showToken({ api_token, bridge: { title, provider } }: BridgeRecord) {
    making.type({ apiToken: api_token });
    if (!api_token || provider !== "crafttalk" || isShown() || account?.signal.aborted) return;
    const name = title || bridgeKindLabel(provider);
    app.do.status.setNotice(
      `Новый API-токен подключения «${name}» ждёт в его форме. Скопируйте его, пока приложение открыто.`,
    );
  }

  async function uploadLogo(token: string, bridgeId: string, file: File) {
    const answer = await apiUploadBridgePhoto(token, spaceId, bridgeId, file);
    keptLogo.drop();
    list(answer.bridge);
  }

  /** For a connection that is still to be made, the file waits for the save. */
  function uploadWebchatLogo(file: File) {
    void upload.run(
      async () => {
        const login = currentLogin(app);
        const photo = await normalizeProfilePhoto(file);
        if (bridge && login) return uploadLogo(login.accessToken, bridge.id, photo);
        keptLogo.choose(photo);
      },
      bridge ? undefined : "Не удалось подготовить изображение",
    );
  }

  /** No event tells of what colleagues save, and a save writes the whole configuration. */
  async function readNews(token: string): Promise<Partial<BridgeForm> | null> {
    const held = bridge && (await apiListBridges(token, spaceId)).bridges?.find(({ id }) => id === bridge.id);
    if (!held) return {};
    const now = bridgeFormOf(held, queues);
    const news = savedMeanwhile(stored, touched, now);
    const webChatNews = savedMeanwhile(stored.webChat, webChat.typed, now.webChat);
    return news && webChatNews && { ...news, webChat: { ...form.webChat, ...webChatNews } };
  }

  /** Null when the form has to show a colleague's save first. */
  async function saveBridge(token: string): Promise<BridgeRecord | null> {
    const news = await readNews(token);
    if (!news) return null;
    const wanted = { ...form, queue, archive, ...news };
    validateBridgeForm(wanted, folders, !bridge);
    // Nothing is made for settings that are wrong.
    bridgeSettings(wanted, wanted.queue.id);
    const madeQueue = await madeFolder(token, wanted.queue, makeFolder);
    draft.type({ queue: madeQueue });
    const madeArchive = await madeFolder(token, wanted.archive, makeFolder);
    draft.type({ archive: madeArchive });
    const shown = queues.find(({ folder }) => folder.folder.id === madeQueue.id)?.settings.resolved_archive_folder_id;
    // One that was not chosen here may have been replaced by a colleague.
    if (shown !== madeArchive.id) {
      await changeQueues(token, spaceId, () => [[madeQueue.id, { resolved_archive_folder_id: madeArchive.id }]]);
    }
    const settings = bridgeSettings(wanted, madeQueue.id);
    const unanswered = unansweredOf(app, formName);
    const saved = await storeBridge(token, spaceId, { bridge, provider: form.provider, settings }, unanswered);
    if (saved.api_token) showToken(saved);
    list(saved.bridge);
    if (pendingLogo) await uploadLogo(token, saved.bridge.id, pendingLogo);
    return saved;
  }

  function save() {
    void saving.run(async () => {
      const token = currentLogin(app)?.accessToken;
      if (!token) throw new Error("Сессия истекла. Войдите снова и повторите сохранение");
      try {
        const answer = await saveBridge(token);
        if (!answer) return;
        const { api_token: apiToken, bridge: saved } = answer;
        if (!apiToken) return close();
        // A token that has just come is shown before the form goes.
        forget();
        making.type({ made: saved, apiToken });
      } finally {
        void reload();
        void bridges.reload();
      }
    });
  }

  function rotateBridgeToken() {
    const token = currentLogin(app)?.accessToken;
    if (!token || !bridge) return;
    void rotation.run(async () => {
      const answer = await apiRotateBridgeToken(token, spaceId, bridge.id);
      showToken(answer);
      list(answer.bridge);
    });
  }

  return {
    /** As it is stored. */
    bridge,
    form: { ...form, queue, archive },
    edit: draft.type,
    /** What was refused may be a field that the other channel lacks. */
    chooseProvider(provider: BridgeProvider) {
      draft.keepRequest({ saving: false, error: "", code: "" });
      draft.type({ provider });
    },
    editWebChat: webChat.type,
    isTouched: Object.keys({ ...touched, ...webChat.typed }).length > 0,
    rivals: [draft.rival, webChat.rival],
    error: saving.error || upload.error || rotation.error,
    saving: saving.saving,
    save,
    close,
    makeFolder,
    logo: { pending: pendingLogo, uploading: upload.saving, pick: uploadWebchatLogo },
    apiToken,
    rotating: rotation.saving,
    rotateBridgeToken,
  };
}
