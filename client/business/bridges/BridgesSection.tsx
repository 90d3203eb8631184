/*
 * Lists the outside connections of a space and lets a manager create, edit or delete them. The
 * list itself belongs to the caller and comes in as `bridges`, while useEditor keeps which
 * connection is open, if any. One BridgeEditor above the rows serves both new and stored
 * connections. Deleting goes through useFormRequest, and its busy state locks the other actions.
 * Telephony is loaded separately, because only the phone rows need it.
 */
import { BridgeBadge } from "../../chats/marks/BridgeBadge.tsx";
import { bridgeKindLabel } from "../../chats/marks/providers.tsx";
import { apiDeleteBridge } from "../../core/endpoints/serviceBridges.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu, StatusPill } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { useEditor } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { PencilGlyph, PlusGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import type { SpaceFolder } from "../../records/folder.ts";
import type { ServiceBridge } from "../../records/serviceBridge.ts";
import type { SpaceTelephony } from "../../records/telephony.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { ServerData } from "../../session/useServerData.ts";
import { useLazySectionLoad } from "../../spaces/page/useLazySectionLoad.ts";
import { loadSpaceTelephonySection } from "../../spaces/spaceLoading.ts";
import type { Centre } from "../contactCentre/centre.ts";
import { bridgeQueueFolderTitle } from "../contactCentre/queueRules.ts";
import { sipBridgeSourceLabel } from "../telephony/callSourceRules.ts";
import { allowedOriginsSummary } from "../webChat/originRules.ts";
import { BridgeEditor } from "./BridgeEditor.tsx";
import { bridgeStatusLabel, sipBridgeExtensionText, webChatAbilitiesText } from "./bridgeTexts.ts";

/**
 * Only these two statuses have a state for the pill. Any other gives undefined at run time,
 * although the cast in BridgeRow hides this from the type checker, and the pill is then told apart
 * by its label alone.
 */
const STATES = { active: "active", error: "error" } as const;

/** The outside channels from which requests come. */
export function BridgesSection({ centre, bridges }: { centre: Centre; bridges: ServerData<ServiceBridge[]> }) {
  const app = useApp();
  const { facts, folders } = centre;
  // `opened` is empty while no editor is shown. For a new connection it is set but has no target,
  // which is why the target is read with `?.` throughout.
  const editor = useEditor<ServiceBridge>();
  const deletion = useFormRequest("Не удалось удалить подключение");
  // Only the error and the retry are used from here. The loaded telephony is read from
  // `facts.snapshot`, and until it is there the phone rows show an ellipsis for their line.
  const telephony = useLazySectionLoad(
    loadSpaceTelephonySection,
    facts.spaceId,
    "Не удалось загрузить источники звонков",
  );
  // Locks the create button and the row menus during a deletion, so that a second one cannot be
  // started from them meanwhile.
  const busy = facts.busy || deletion.saving;
  const { opened } = editor;

  // The server comes first, and the screen changes only after it has agreed. A 404 counts as
  // success, since the connection is gone either way; any other error is thrown on, which skips
  // the steps below and leaves the row and the editor in place. Without a login nothing is sent.
  function deleteBridge({ id }: ServiceBridge) {
    const token = currentLogin(app)?.accessToken;
    if (!token) return;
    void deletion.run(async () => {
      await apiDeleteBridge(token, facts.spaceId, id).catch((error: unknown) => {
        // A colleague was faster.
        if (!hasErrorStatus(error, 404)) throw error;
      });
      // An editor left open would go on editing a connection that no longer exists. One open for a
      // new connection has no target id, so it does not match and stays.
      if (opened?.target?.id === id) editor.close();
      // Takes the row out of the held list directly, with no new reading. It works on the list as
      // held at that moment rather than on the one seen at the press.
      bridges.change((held) => held.filter((bridge) => bridge.id !== id));
    });
  }

  // A failed reading shows its error above the rows that are already held, instead of replacing
  // them. The note about having no connections needs a loaded, empty list and no open editor. The
  // card, on the other hand, appears for an open editor even before the list has loaded.
  // `opened.turn` is the editor's key: when it changes, React builds a new form, so no values
  // carry over from the one before.
  return (
    <PageSection
      title="Внешние подключения"
      hint="Мост определяет канал и возможности, очередь определяет маршрутизацию и обработку обращения."
      action={
        !opened && (
          <Button ref={editor.createButton} icon={PlusGlyph} disabled={busy} onClick={() => editor.open()}>
            Создать подключение
          </Button>
        )
      }
    >
      {deletion.error && <Banner variant="danger">{deletion.error}</Banner>}
      {(!bridges.data || bridges.error) && (
        <SectionStatus waitingText="Загружаем подключения…" error={bridges.error} onRetry={bridges.retry} />
      )}
      {telephony.error && (
        <RetryBanner retryLabel="Повторить загрузку телефонии" onRetry={telephony.retry}>
          {telephony.error}
        </RetryBanner>
      )}
      {bridges.data?.length === 0 && !opened && <Banner>В этом пространстве пока нет подключений.</Banner>}
      {(opened || (bridges.data && bridges.data.length > 0)) && (
        <div className="card recordCard">
          {opened && (
            <BridgeEditor
              key={opened.turn}
              centre={centre}
              bridges={bridges}
              opened={opened.target}
              onClose={editor.close}
            />
          )}
          <ul aria-label="Внешние подключения">
            {bridges.data?.map((bridge) => (
              <BridgeRow
                key={bridge.id}
                bridge={bridge}
                folders={folders}
                telephony={facts.snapshot?.telephony}
                isOpened={bridge.id === opened?.target?.id}
                busy={busy}
                onEdit={() => editor.open(bridge)}
                onDelete={() => deleteBridge(bridge)}
              />
            ))}
          </ul>
        </div>
      )}
    </PageSection>
  );
}

interface BridgeRowProps {
  bridge: ServiceBridge;
  folders: readonly SpaceFolder[];
  /**
   * Undefined until the telephony section has been loaded.
   */
  telephony: SpaceTelephony | undefined;
  isOpened: boolean;
  busy: boolean;
  onEdit(): void;
  onDelete(): void;
}

/**
 * Each row shows its kind, status and queue; the remaining lines depend on the provider. Phone
 * rows name the line and extension, webchat rows the abilities, allowed origins and the id
 * attribute, and crafttalk rows the webhook and the last delivery hint.
 */
function BridgeRow({ bridge, folders, telephony, isOpened, busy, onEdit, onDelete }: BridgeRowProps) {
  const { id, provider, title, status, config, default_space_folder_id } = bridge;
  // Also stands in for the title, in the row and in the menu's label, when the connection has
  // none.
  const kind = bridgeKindLabel(provider);
  // `||` and `??` differ on purpose here: an empty webhook address or hint gets its substitute
  // text, whereas only missing origins become `*`, and an empty value is passed to the summary as
  // it is. `isOpened || undefined` leaves aria-current off the rows that are not being edited.
  return (
    <RecordRow
      aria-current={isOpened || undefined}
      picture={
        <span className="listRowIcon">
          <BridgeBadge compact provider={provider} />
        </span>
      }
      title={title || kind}
      lines={
        <>
          <small>
            {kind}
            {" · "}
            <StatusPill bare state={STATES[status as keyof typeof STATES]}>
              {bridgeStatusLabel(status)}
            </StatusPill>
          </small>
          {provider === "sip" && (
            <small>
              Линия: {telephony ? sipBridgeSourceLabel(config ?? {}, telephony) : "…"} ·{" "}
              {sipBridgeExtensionText(config)}
            </small>
          )}
          <small>
            Очередь: <b>{bridgeQueueFolderTitle(folders, default_space_folder_id)}</b>
          </small>
          {provider === "webchat" && (
            <>
              <small>Возможности: {webChatAbilitiesText(config)}</small>
              <small>
                Origins: {allowedOriginsSummary(config?.allowed_origins ?? "*")} ·{" "}
                <code>{`data-bridge-id="${id}"`}</code>
              </small>
            </>
          )}
          {provider === "crafttalk" && (
            <>
              <small>Webhook: {config?.webhook_url || "не настроен"}</small>
              <small>Доставка: {bridge.last_status_hint || "сообщений пока не было"}</small>
            </>
          )}
        </>
      }
    >
      <RowMenu label={`Действия подключения ${title || kind}`} menuLabel="Действия подключения" disabled={busy}>
        <MenuItem icon={PencilGlyph} onSelect={onEdit}>
          Редактировать
        </MenuItem>
        <MenuItem icon={TrashGlyph} danger onSelect={onDelete}>
          Удалить
        </MenuItem>
      </RowMenu>
    </RecordRow>
  );
}
