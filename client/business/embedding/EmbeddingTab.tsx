import { useCallback, useState, type FormEvent } from "react";
import { desktopBridgePublicAppUrl } from "../../core/desktop/bridge.ts";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import {
  apiCreateEmbedOrigin,
  apiDeleteEmbedOrigin,
  apiListEmbedOrigins,
  apiUpdateEmbedOrigin,
} from "../../core/endpoints/spaces.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, StatusPill } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Field, TextField } from "../../look/controls/Field.tsx";
import { ClipboardGlyph, CodeGlyph, GlobeGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { EmbedOrigin } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { useServerData } from "../../session/useServerData.ts";
import type { SpaceTab } from "../../spaces/page/SpaceTab.ts";
import type { SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";
import { CopyButton } from "../contactCentre/CopyButton.tsx";
import { embedPageUrl, isExactEmbedOrigin, withOrigin } from "./embeddingRules.ts";

export const embeddingTab: SpaceTab = {
  id: "embed",
  label: "Встраивание (Embed)",
  menuIcon: CodeGlyph,
  isOffered: ({ isManager }) => isManager,
  Section: Embedding,
};

/** The sites that may show the space in a frame. */
function Embedding({ spaceId }: SpaceFacts) {
  const app = useApp();
  const origins = useServerData(
    useCallback(async (token: string) => (await apiListEmbedOrigins(token, spaceId)).origins ?? [], [spaceId]),
    "Не удалось загрузить origin для встраивания",
  );
  const { saving, error, run } = useFormRequest("Не удалось обновить origin");
  // "new", or the id of the one that is being changed.
  const [busyId, setBusyId] = useState("");
  const [origin, setOrigin] = useState("");
  const [label, setLabel] = useState("");
  const address = embedPageUrl(desktopBridgePublicAppUrl() || location.origin, spaceId);
  const isAdding = saving && busyId === "new";

  async function copyAddress() {
    if ((await copyTextToClipboard(address)).ok) app.do.status.setNotice("URL для встраивания скопирован.");
    else app.do.status.setErrorText("Не удалось скопировать ссылку");
  }

  function act(id: string, failureText: string, request: (token: string) => Promise<void>) {
    const token = currentLogin(app)?.accessToken;
    if (!token || saving) return;
    setBusyId(id);
    void run(() => request(token), failureText);
  }

  function handleAddEmbedOrigin(event: FormEvent) {
    event.preventDefault();
    act("new", "Не удалось добавить origin", async (token) => {
      const typed = origin.trim();
      if (!isExactEmbedOrigin(typed))
        throw new Error("Введите точный HTTPS origin, например https://portal.example.ru");
      const added = await apiCreateEmbedOrigin(token, spaceId, { origin: typed, label: label.trim(), enabled: true });
      origins.change((held) => withOrigin(held, added));
      setOrigin("");
      setLabel("");
    });
  }

  function toggle({ id, enabled }: EmbedOrigin) {
    act(id, "Не удалось обновить origin", async (token) => {
      const changed = await apiUpdateEmbedOrigin(token, spaceId, id, { enabled: !enabled });
      origins.change((held) => held.map((one) => (one.id === id ? changed : one)));
    });
  }

  function remove({ id }: EmbedOrigin) {
    act(id, "Не удалось удалить origin", async (token) => {
      await apiDeleteEmbedOrigin(token, spaceId, id).catch((failure: unknown) => {
        // A colleague was faster.
        if (!hasErrorStatus(failure, 404)) throw failure;
      });
      origins.change((held) => held.filter((one) => one.id !== id));
    });
  }

  return (
    <PageSection
      title="Встраивание интерфейса Велмо в iframe и другие программы"
      hint="Для встраивания в iframe укажите домен страницы, куда осуществляется встраивание."
      action={
        <Button icon={ClipboardGlyph} onClick={() => void copyAddress()}>
          Скопировать URL
        </Button>
      }
    >
      <form className="card formCard" aria-label="Новый origin" noValidate onSubmit={handleAddEmbedOrigin}>
        <Field label="URL для встраивания в iframe">
          {({ id }) => <CopyButton id={id} label="Скопировать URL" value={address} />}
        </Field>
        <div className="formGrid">
          <TextField
            label="Origin"
            placeholder="https://portal.example.ru"
            inputMode="url"
            spellCheck={false}
            value={origin}
            readOnly={isAdding}
            onChange={({ target }) => setOrigin(target.value)}
          />
          <TextField
            label="Метка"
            placeholder="Desktop app"
            value={label}
            readOnly={isAdding}
            onChange={({ target }) => setLabel(target.value)}
          />
        </div>
        {error && <Banner variant="danger">{error}</Banner>}
        <div className="buttonRow buttonRow-end">
          <Button type="submit" variant="primary" busy={isAdding} disabled={!origin.trim()}>
            {isAdding ? "Добавляем…" : "Добавить origin"}
          </Button>
        </div>
      </form>
      {(!origins.data || origins.error) && (
        <SectionStatus waitingText="Загружаем origins…" error={origins.error} onRetry={origins.retry} />
      )}
      {origins.data?.length === 0 && (
        <Banner>Пока нет разрешенных origins. Внешний сайт не сможет встроить этот URL.</Banner>
      )}
      {origins.data && origins.data.length > 0 && (
        <ul className="card recordCard" aria-label="Разрешенные origins">
          {origins.data.map((one) => (
            <RecordRow
              key={one.id}
              picture={
                <span className="listRowIcon">
                  <GlobeGlyph />
                </span>
              }
              title={one.origin}
              lines={<small>{one.label || "—"}</small>}
              fact={
                <StatusPill state={one.enabled ? "active" : undefined}>
                  {one.enabled ? "Включен" : "Выключен"}
                </StatusPill>
              }
            >
              <div className="recordActions">
                <Button variant="quiet" size="small" disabled={saving} onClick={() => toggle(one)}>
                  {one.enabled ? "Выключить" : "Включить"}
                </Button>
                <Button
                  variant="quiet"
                  size="small"
                  className="button-loses"
                  disabled={saving}
                  onClick={() => remove(one)}
                >
                  Удалить
                </Button>
              </div>
            </RecordRow>
          ))}
        </ul>
      )}
    </PageSection>
  );
}
