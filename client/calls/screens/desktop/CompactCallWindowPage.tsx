import { useEffect, useLayoutEffect, useState } from "react";
import type { CallAction, CallPresence } from "../../../../shared/desktop/callPresence.ts";
import { useClock } from "../../../core/dates/useClock.ts";
import { subscribeDesktopEvents } from "../../../core/desktop/bridge.ts";
import { getDesktopState } from "../../../core/desktop/desktopState.ts";
import { desktopDispatchCallAction, desktopSetMiniWindowVisible } from "../../../core/desktop/windows.ts";
import { HangupGlyph, MicrophoneGlyph, MicrophoneOffGlyph, ScreenGlyph } from "../../../look/icons/glyphs.ts";
import { VideoCameraGlyph, VideoOffGlyph } from "../../../look/icons/glyphs.ts";
import { formatCallElapsed } from "../../state/callTexts.ts";
import { CompactCall, CompactControl, CompactShareNotice } from "../compact/CompactCall.tsx";
import { CompactStatusTile, DesktopMiniParticipantTile } from "../compact/DesktopMiniParticipantTile.tsx";
import { callStatusText, miniControlsState, pickFeaturedTile } from "./miniCallRules.ts";
import { useMiniCallRoom, useMiniPreview } from "./useMiniCallRoom.ts";
import "./CompactCallWindowPage.css";

type Send = (action: CallAction, turnOn?: boolean) => () => void;

const ANSWERS = [
  { action: "answer-audio", icon: MicrophoneGlyph, label: "Ответить с аудио", text: "Аудио", look: "answer" },
  { action: "answer-video", icon: VideoCameraGlyph, label: "Ответить с видео", text: "Видео", look: "answerFirst" },
  { action: "hangup", icon: HangupGlyph, label: "Отклонить", text: "Отклонить", look: "leave" },
] as const;

/** A page of its own. The call lives in the main window: this one shows what the host passes on, and sends presses back. */
export function CompactCallWindowPage() {
  const { presence, visible } = useHostReports();
  const tile = pickFeaturedTile(presence);
  const track = useMiniPreview(useMiniCallRoom(presence, visible), tile);
  const { isRecovering, isResumable } = miniControlsState(presence);
  const title = presence?.title || presence?.participantLabel || "Velmo";
  const status = callStatusText(presence);

  useLayoutEffect(() => {
    const { documentElement: page, body } = document;
    // This window's storage knows nothing of the user's theme, and the host opens it dark.
    page.dataset.theme = "dark";
    page.classList.add("desktopMiniCallDocument");
    body.classList.add("desktopMiniCallBody");
    return () => {
      page.classList.remove("desktopMiniCallDocument");
      body.classList.remove("desktopMiniCallBody");
    };
  }, []);

  const send: Send = (action, turnOn) => () =>
    void desktopDispatchCallAction({
      action,
      turnOn,
      sessionId: presence?.sessionId,
      sessionType: presence?.sessionType,
    });

  return (
    <CompactCall
      title={title}
      subtitle={presence?.joined ? <CallInBrief presence={presence} /> : status}
      hideLabel="Скрыть мини-окно"
      onReturn={send("return-to-call")}
      onHide={() => void desktopSetMiniWindowVisible({ visible: false })}
      notice={
        <CompactShareNotice
          isSharing={presence?.screenShareLifecycleState === "active"}
          isRecovering={isRecovering}
          isStopped={isResumable && presence?.screenShareStoppedNoticeVisible !== false}
          resumeText="Возобновить показ экрана"
          onResume={send("toggle-screen-share", true)}
        />
      }
      failure={presence?.mediaFailure}
      controls={presence?.incoming ? <AnswerControls send={send} /> : <MediaControls presence={presence} send={send} />}
    >
      {tile ? (
        <DesktopMiniParticipantTile
          label={tile.label}
          avatarUrl={tile.avatarUrl}
          track={track}
          isScreen={tile.tileKind === "screen-share"}
          isSpeaking={tile.activeSpeaker}
          microphoneMuted={tile.microphoneMuted}
          sends={tile.screenSharing ? "screen" : tile.hasVideo ? "camera" : undefined}
        />
      ) : (
        <CompactStatusTile
          name={presence?.participantLabel || title}
          avatarUrl={presence?.avatarUrl}
          status={status}
          isRinging={presence?.incoming}
        />
      )}
    </CompactCall>
  );
}

function CallInBrief({ presence }: { presence: CallPresence }) {
  const now = useClock(1000);
  return `${presence.attendanceLabel} · ${formatCallElapsed(presence.startedAt, now)}`;
}

function AnswerControls({ send }: { send: Send }) {
  return ANSWERS.map(({ action, ...control }) => <CompactControl key={action} {...control} onClick={send(action)} />);
}

function MediaControls({ presence, send }: { presence: CallPresence | null; send: Send }) {
  const { isMuted, isCameraOn, isSharing, isResumable } = miniControlsState(presence);
  return (
    <>
      <CompactControl
        icon={isMuted ? MicrophoneOffGlyph : MicrophoneGlyph}
        label={isMuted ? "Включить микрофон" : "Выключить микрофон"}
        look={isMuted ? "off" : "on"}
        busy={presence?.microphonePending}
        onClick={send("toggle-microphone", isMuted)}
      />
      <CompactControl
        icon={isCameraOn ? VideoCameraGlyph : VideoOffGlyph}
        label={isCameraOn ? "Выключить камеру" : "Включить камеру"}
        look={isCameraOn ? "on" : "off"}
        busy={presence?.cameraPending}
        onClick={send("toggle-camera", !isCameraOn)}
      />
      <CompactControl
        icon={ScreenGlyph}
        label={isSharing ? "Остановить демонстрацию" : isResumable ? "Возобновить демонстрацию" : "Показать экран"}
        look={isSharing ? "on" : undefined}
        onClick={send("toggle-screen-share", !isSharing)}
      />
      <CompactControl icon={HangupGlyph} label="Выйти из звонка" text="Выйти" look="leave" onClick={send("hangup")} />
    </>
  );
}

function useHostReports() {
  // Undefined until the host has said it.
  const [presence, setPresence] = useState<CallPresence | null>();
  const [visible, setVisible] = useState<boolean>();
  useEffect(() => {
    // An event that came meanwhile is newer.
    void getDesktopState().then((state) => {
      setPresence((heard) => (heard === undefined ? state?.callPresence : heard));
      setVisible((heard) => heard ?? state?.miniWindowVisible);
    });
    return subscribeDesktopEvents(({ channel, payload }) => {
      if (channel === "call-presence") setPresence(payload.callPresence ?? null);
      else if (channel === "mini-window") setVisible(payload.visible);
    });
  }, []);
  return { presence: presence ?? null, visible: visible ?? false };
}
