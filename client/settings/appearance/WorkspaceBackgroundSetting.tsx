import { useRef } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { WORKSPACE_BACKGROUND_TYPES } from "../../records/personalMedia.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { SettingsProgress, SettingsSection } from "../page/SettingsSection.tsx";
import { workspaceBackgroundState } from "../../session/personalMedia/personalMediaState.ts";

export function WorkspaceBackgroundSetting() {
  const { workspaceBackground: store } = useApp().do;
  const { background, url, busy, error, cacheFailed } = useSlice(workspaceBackgroundState, (state) => state);
  const picker = useRef<HTMLInputElement>(null);
  return (
    <SettingsSection
      title="Фон на компьютере"
      hint="Только для веб-версии и приложения на компьютере. Синхронизируется между вашими компьютерами и применяется только в светлой теме. В тёмной теме фоновое изображение не используется."
    >
      <div className="backgroundSetting">
        {url ? (
          <img className="backgroundPreview" src={url} alt="Выбранный фон на компьютере" />
        ) : (
          <span className="backgroundPreview canvas">
            {background.image ? "Предпросмотр пока недоступен" : "Стандартный фон"}
          </span>
        )}
        <p>JPEG, PNG или WebP до 5 МиБ и 32 мегапикселей. Изображение заполняет окно и может обрезаться по краям.</p>
        <div className="settingsActions">
          <Button disabled={busy} onClick={() => picker.current?.click()}>
            Выбрать изображение
          </Button>
          <Button variant="quiet" disabled={busy || !background.image} onClick={() => void store.reset()}>
            Вернуть стандартный фон
          </Button>
        </div>
      </div>
      <FileInput
        ref={picker}
        hidden
        label="Изображение фона на компьютере"
        accept={WORKSPACE_BACKGROUND_TYPES.join()}
        disabled={busy}
        onFile={(file) => void store.upload(file)}
      />
      <SettingsProgress text={busy && "Сохраняем фон…"} />
      {error && <FieldError>{error}</FieldError>}
      {cacheFailed && (
        <Banner variant="warning">
          Не удалось сохранить фон на этом компьютере. После перезапуска или без интернета изображение может быть
          недоступно.
        </Banner>
      )}
    </SettingsSection>
  );
}
