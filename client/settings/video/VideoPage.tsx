/*
 * Shows the account's video effect and lets the user change its mode, pick a standard or own
 * background, and upload or delete own ones. The page keeps no state of its own: a press calls a
 * settings handler, and the new choice arrives with the session. One busy flag covers all these
 * changes, while missing device support disables the whole form but still shows the saved choice.
 * The room mode section above it does not depend on that support.
 */
import { standardVideoBackgrounds } from "../../calls/engine/effects/standardVideoBackgrounds.ts";
import { resolveVideoBackgroundImageUrl } from "../../calls/engine/effects/videoBackgrounds.ts";
import { isVideoEffectSupported } from "../../calls/engine/effects/videoEffectSupport.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Segments } from "../../look/controls/Segments.tsx";
import { PersonGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { mergeVideoEffect } from "../../session/record/sessionRecordRules.ts";
import { sessionState } from "../../session/sessionState.ts";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { SettingsHeading, SettingsSection } from "../page/SettingsSection.tsx";
import { settingsBusy } from "../saveSetting.ts";
import { RoomModeEntrySection } from "./RoomModeEntrySection.tsx";
import "./VideoPage.css";

/**
 * The values are the modes that setVideoEffectMode takes; "as const" keeps them as literal types,
 * so the wanted value reaches the handler without a cast.
 */
const MODES = [
  { value: "none", label: "Без эффекта" },
  { value: "blur", label: "Размытие" },
  { value: "virtual_background", label: "Фон" },
] as const;

/**
 * HEIC and HEIF are listed by extension as well, because many systems report no type for such
 * files. The list just steers the file picker; the upload handler checks the type and size itself
 * after converting to JPEG.
 */
const OFFERED_TYPES = "image/png,image/jpeg,image/webp,image/heic,image/heif,.heic,.heif";

export function VideoPage() {
  const app = useApp();
  const { settings } = app.do;
  const session = useSlice(sessionState, (state) => state.session);
  // The mode, choice, upload and delete handlers all save under this flag, so one running change
  // marks the other controls busy as well.
  const busy = useSlice(settingsBusy, (flags) => flags.videoEffectBusy);
  const supported = isVideoEffectSupported(app);
  // Without a session the merge gets undefined and still yields a mode and an id, so the form can
  // always be drawn.
  const { mode, selected_background_id: selectedId } = mergeVideoEffect(session?.videoEffect);
  const own = session?.videoBackgrounds ?? [];
  // An id whose background is gone or has no address resolves to the black picture, so a card or
  // preview is not left with a broken image.
  const imageOf = (id: string) => resolveVideoBackgroundImageUrl(id, own, session?.accessToken ?? "");

  // Builds the card for standard and own backgrounds alike. The pressed state follows the selected
  // id and not the mode, so a card stays marked under a blur or with no effect: the id is kept for
  // when backgrounds are turned on again. While busy, aria-disabled is used instead of disabled so
  // that the card keeps keyboard focus; "|| undefined" removes the attribute instead of writing
  // "false".
  const choice = (id: string, label: string) => (
    <button
      key={id}
      type="button"
      className="pictureChoice"
      aria-pressed={id === selectedId}
      aria-disabled={busy || undefined}
      onClick={() => void settings.selectVideoBackground(id)}
    >
      <img className="videoSwatch" src={imageOf(id)} alt="" />
      {label}
    </button>
  );

  // At most one preview shows: the blur mode passes no image and gets the drawn room, the
  // background mode passes the chosen picture, and no effect shows neither. Own cards wrap the
  // choice and its delete button side by side, since a button must not contain another button.
  return (
    <>
      <RoomModeEntrySection />
      <SettingsSection
        title="Фон видео"
        hint="Настройка аккаунта. Используется на всех ваших устройствах, где поддерживается обработка видео."
      >
        {!supported && (
          <Banner>
            На этом устройстве фон и размытие пока недоступны. Сохранённая настройка аккаунта останется общей для других
            устройств.
          </Banner>
        )}
        <fieldset className="videoSettings" disabled={!supported}>
          <Segments
            label="Режим обработки фона"
            options={MODES}
            value={mode}
            busy={busy}
            onChange={(wanted) => void settings.setVideoEffectMode(wanted)}
          />
          {mode === "blur" && (
            <EffectPreview
              title="Размытие фона"
              text="Используется мягкое размытие с фиксированной силой, чтобы собеседникам было проще сфокусироваться на вас."
            />
          )}
          <SettingsHeading
            title="Стандартные фоны"
            hint="Готовые спокойные варианты для звонков. По умолчанию используется чёрный фон."
          />
          <div className="videoChoices" role="group" aria-label="Стандартные фоны">
            {standardVideoBackgrounds.map(({ id, label }) => choice(id, label))}
          </div>
          <SettingsHeading title="Ваши фоны" hint="До пяти изображений PNG, JPEG или WEBP размером до 5 МБ." />
          <div className="videoChoices videoChoices-own" role="group" aria-label="Ваши фоны">
            <label className="pictureChoice videoUpload">
              <span className="videoSwatch" aria-hidden>
                +
              </span>
              Загрузить фон
              <FileInput
                label="Загрузить фон"
                accept={OFFERED_TYPES}
                disabled={busy}
                onFile={(file) => void settings.uploadVideoBackground(file)}
              />
            </label>
            {own.map(({ id }) => (
              <div key={id} className="videoOwnChoice">
                {choice(id, "Пользовательский фон")}
                <Button
                  variant="quiet"
                  size="small"
                  aria-disabled={busy || undefined}
                  onClick={() => void settings.deleteVideoBackground(id)}
                >
                  Удалить
                </Button>
              </div>
            ))}
          </div>
          {mode === "virtual_background" && (
            <EffectPreview
              image={imageOf(selectedId)}
              title="Выбранный фон"
              text={`Сейчас для всех новых звонков будет использоваться фон ${selectedId === "black" ? "по умолчанию" : "из выбранной карточки"}.`}
            />
          )}
        </fieldset>
      </SettingsSection>
    </>
  );
}

/** A figure before the picture; without a picture, before a blurred room. */
function EffectPreview({ image, title, text }: { image?: string; title: string; text: string }) {
  // An empty address counts as no picture too. The image has an empty alt text because the heading
  // beside it already says what is shown.
  return (
    <div className="videoPreview">
      <span className="videoPreviewFrame">
        {image ? <img src={image} alt="" /> : <span className="videoPreviewRoom" />}
        <PersonGlyph size={48} />
      </span>
      <SettingsHeading title={title} hint={text} />
    </div>
  );
}
