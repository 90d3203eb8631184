import { useEffect, useRef, useState } from "react";
import { defaultRingtoneUrl } from "../../calls/engine/sounds/builtInSounds.ts";
import { calls, callSigns, isLiveCall } from "../../calls/state/callState.ts";
import { useShownSessionId } from "../../calls/state/shownSession.ts";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { BellGlyph, PlayGlyph, StopGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { SettingsProgress, SettingsSection } from "../page/SettingsSection.tsx";
import { ringtoneState } from "../../session/personalMedia/personalMediaState.ts";
import { useRingtoneChoice } from "./useRingtoneChoice.ts";
import "./RingtoneSetting.css";

export function RingtoneSetting() {
  const { ringtone: store } = useApp().do;
  const saved = useSlice(ringtoneState, (state) => state);
  const { chosen, preparing, error, choose, clear, clearWhen } = useRingtoneChoice();
  const isCalled = useSlice(calls, (state) => Object.values(state.callsById).some(isLiveCall));
  const isInvited = useSlice(callSigns, (signs) => signs.ringingConference !== null);
  const hasCall = useShownSessionId() !== "" || isCalled || isInvited;
  const picker = useRef<HTMLInputElement>(null);
  const hasOwn = saved.ringtone.audio !== null;
  const busy = saved.busy || preparing;
  const savedName = hasOwn ? "Своя мелодия" : "Классический двойной звонок";
  const shownError = error || saved.error;

  return (
    <SettingsSection
      title="Мелодия входящего звонка"
      hint="Для личных звонков и приглашений в конференции в веб-версии и приложении на компьютере. Синхронизируется с вашим аккаунтом. MP3 или WAV до 5 МиБ и 30 секунд."
    >
      <RingtonePreview
        name={chosen ? "Новая мелодия — прослушайте и сохраните" : savedName}
        url={preparing || hasCall ? "" : (chosen?.url ?? (saved.url || defaultRingtoneUrl))}
      />
      {chosen && (
        <div className="settingsActions">
          <Button variant="primary" disabled={busy} onClick={() => void clearWhen(store.upload(chosen.file))}>
            Сохранить мелодию
          </Button>
          <Button variant="quiet" disabled={busy} onClick={clear}>
            Отменить выбор
          </Button>
        </div>
      )}
      <div className="settingsActions">
        <Button disabled={busy} onClick={() => picker.current?.click()}>
          {hasOwn ? "Заменить мелодию" : "Загрузить свою мелодию"}
        </Button>
        <Button variant="quiet" disabled={busy || !hasOwn} onClick={() => void clearWhen(store.reset())}>
          Вернуть стандартную
        </Button>
      </div>
      <FileInput
        ref={picker}
        hidden
        label="Файл мелодии"
        accept=".mp3,.wav,audio/mpeg,audio/wav"
        disabled={busy}
        onFile={choose}
      />
      <SettingsProgress text={preparing ? "Подготавливаем мелодию…" : saved.busy && "Сохраняем…"} />
      {shownError && <FieldError>{shownError}</FieldError>}
      {saved.cacheFailed && (
        <Banner variant="warning">
          Не удалось сохранить мелодию на этом компьютере. Без интернета может использоваться стандартная.
        </Banner>
      )}
    </SettingsSection>
  );
}

/** Plays the sound once. It falls silent when the address changes, and without one it can't be started. */
function RingtonePreview({ name, url }: { name: string; url: string }) {
  const [playedUrl, setPlayedUrl] = useState<string | null>(null);
  if (playedUrl !== null && playedUrl !== url) setPlayedUrl(null);

  useEffect(() => {
    if (!playedUrl) return;
    const audio = new Audio(playedUrl);
    audio.onended = () => setPlayedUrl(null);
    audio.play().catch((error: Error) => {
      if (error.name === "AbortError") return;
      console.warn("Call audio: playback_failed", error);
      setPlayedUrl(null);
    });
    return () => audio.pause();
  }, [playedUrl]);

  return (
    <div className="ringtonePreview" data-playing={playedUrl ? "" : undefined}>
      <BellGlyph />
      <strong>{name}</strong>
      <Button
        size="small"
        icon={playedUrl ? StopGlyph : PlayGlyph}
        disabled={!url}
        onClick={() => setPlayedUrl(playedUrl ? null : url)}
      >
        {playedUrl ? "Остановить" : "Прослушать"}
      </Button>
    </div>
  );
}
