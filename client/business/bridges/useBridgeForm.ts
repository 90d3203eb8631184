import { useState } from "react";
import {
  apiCreateBridge,
  apiRotateBridgeToken,
  apiUpdateBridge,
  apiUploadBridgePhoto,
} from "../../core/endpoints/serviceBridges.ts";
import { normalizeProfilePhoto } from "../../core/media/profilePhoto.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import type { BridgeRecord, ServiceBridge } from "../../records/serviceBridge.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { ServerData } from "../../session/useServerData.ts";
import type { Centre } from "../contactCentre/centre.ts";
import { madeFolder } from "../contactCentre/FolderChoice.tsx";
import { currentPick } from "../contactCentre/folderPickRules.ts";
import { changeQueues } from "../contactCentre/queueRequests.ts";
import type { WebChatForm } from "../webChat/webChatConfigRules.ts";
import { bridgeFormOf, bridgeSettings, validateBridgeForm, type BridgeForm } from "./bridgeFormRules.ts";

export interface BridgeEditorProps {
  readonly centre: Centre;
  readonly bridges: ServerData<ServiceBridge[]>;
  /** None for a new one. */
  readonly opened: ServiceBridge | undefined;
  onClose(): void;
}

export function useBridgeForm({ centre, bridges, opened, onClose }: BridgeEditorProps) {
  const { folders, queues, reload } = centre;
  const { spaceId } = centre.facts;
  const app = useApp();
  const saving = useFormRequest("Не удалось сохранить подключение");
  const upload = useFormRequest("Не удалось загрузить картинку webchat");
  const rotation = useFormRequest("Не удалось ротировать API-токен");
  // The form may make the connection itself: a save that fails later then goes on with it.
  const [bridge, setBridge] = useState(opened);
  const [touched, setTouched] = useState<Partial<Omit<BridgeForm, "webChat">>>({});
  const webChat = useTyped<WebChatForm>(`webChat:${spaceId}:${bridge?.id ?? ""}`);
  const [pendingLogo, setPendingLogo] = useState<File | null>(null);
  // Held by this view while it shows, and nowhere else.
  const [apiToken, setApiToken] = useState("");
  const stored = bridgeFormOf(bridge, queues);
  const form: BridgeForm = { ...stored, ...touched, webChat: { ...stored.webChat, ...webChat.typed } };
  const queue = currentPick(folders, form.queue);
  const archive = currentPick(folders, form.archive);

  function edit(change: typeof touched) {
    setTouched((held) => ({ ...held, ...change }));
  }

  function close() {
    webChat.forget();
    onClose();
  }

  function take({ bridge: saved, api_token }: BridgeRecord) {
    setBridge(saved);
    if (api_token) setApiToken(api_token);
    bridges.change((held) =>
      held.some(({ id }) => id === saved.id)
        ? held.map((one) => (one.id === saved.id ? saved : one))
        : [...held, saved],
    );
  }

  async function uploadLogo(token: string, id: string, file: File) {
    take(await apiUploadBridgePhoto(token, spaceId, id, file));
    setPendingLogo(null);
  }

  /** For a connection that is still to be made, the file waits for the save. */
  function uploadWebchatLogo(file: File) {
    void upload.run(
      async () => {
        const login = currentLogin(app);
        const photo = await normalizeProfilePhoto(file);
        if (bridge && login) return uploadLogo(login.accessToken, bridge.id, photo);
        setPendingLogo(photo);
      },
      bridge ? undefined : "Не удалось подготовить изображение",
    );
  }

  async function saveBridge(token: string) {
    const wanted = { ...form, queue, archive };
    validateBridgeForm(wanted, folders, !bridge);
    // Nothing is made for settings that are wrong.
    bridgeSettings(wanted, queue.id);
    const madeQueue = await madeFolder(token, spaceId, queue);
    edit({ queue: madeQueue });
    const madeArchive = await madeFolder(token, spaceId, archive);
    edit({ archive: madeArchive });
    await changeQueues(token, spaceId, () => [[madeQueue.id, { resolved_archive_folder_id: madeArchive.id }]]);
    const settings = bridgeSettings(wanted, madeQueue.id);
    const saved = bridge
      ? await apiUpdateBridge(token, spaceId, bridge.id, settings)
      : await apiCreateBridge(token, spaceId, { provider: form.provider, ...settings });
    take(saved);
    webChat.forget();
    if (pendingLogo && form.provider === "webchat") await uploadLogo(token, saved.bridge.id, pendingLogo);
    // A token that has just come is shown before the form goes.
    if (saved.api_token) edit({ webhookToken: "" });
    else onClose();
  }

  function save() {
    void saving.run(async () => {
      const token = currentLogin(app)?.accessToken;
      if (!token) throw new Error("Сессия истекла. Войдите снова и повторите сохранение");
      try {
        await saveBridge(token);
      } finally {
        void reload();
        void bridges.reload();
      }
    });
  }

  function rotateBridgeToken() {
    const token = currentLogin(app)?.accessToken;
    if (!token || !bridge) return;
    void rotation.run(async () => take(await apiRotateBridgeToken(token, spaceId, bridge.id)));
  }

  return {
    /** As it is stored. */
    bridge,
    form: { ...form, queue, archive },
    edit,
    editWebChat: webChat.type,
    unsavedMark: webChat.unsavedMark,
    error: saving.error || upload.error || rotation.error,
    saving: saving.saving,
    save,
    close,
    logo: { pending: pendingLogo, uploading: upload.saving, pick: uploadWebchatLogo },
    apiToken,
    rotating: rotation.saving,
    rotateBridgeToken,
  };
}
