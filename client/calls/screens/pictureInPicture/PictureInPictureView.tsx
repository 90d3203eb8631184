import { useEffect } from "react";
import { createPortal } from "react-dom";
import { HangupGlyph, MicrophoneGlyph, MicrophoneOffGlyph, ScreenGlyph } from "../../../look/icons/glyphs.ts";
import { VideoCameraGlyph, VideoOffGlyph } from "../../../look/icons/glyphs.ts";
import { CompactCall, CompactControl } from "../compact/CompactCall.tsx";
import { compactFailureText } from "../compact/compactFailureText.ts";
import { CompactStatusTile, DesktopMiniParticipantTile } from "../compact/DesktopMiniParticipantTile.tsx";
import { ShareNotice } from "../panel/chrome/ShareNotice.tsx";
import { useCallPanel } from "../panel/model/CallPanelModel.ts";
import { participantLabel, stoppedShareNote } from "../panel/tiles/tileFacts.ts";
import { SeparateWindowPrompt } from "./SeparateWindowPrompt.tsx";

/** What stands outside the panel, whatever that shows: the separate window's content, or the offer to open one. */
export function PictureInPictureView() {
  const { ownWindow, isPromptOpen, open, dismissPrompt } = useCallPanel().pictureInPicture;
  if (ownWindow) return createPortal(<SeparateCall page={ownWindow.document} />, ownWindow.document.body);
  return isPromptOpen && <SeparateWindowPrompt onOpen={open} onDismiss={dismissPrompt} />;
}

function SeparateCall({ page }: { page: Document }) {
  const { props, room, controls, pictureInPicture, ...texts } = useCallPanel();
  const { microphone, camera, screen, exit } = controls;
  const title = props.compactTitle || texts.title;
  useEffect(() => void Object.assign(page, { title }), [page, title]);

  const inMainWindow = (run?: () => unknown) => () => {
    run?.();
    window.focus();
  };

  return (
    <CompactCall
      title={title}
      subtitle={props.compactSubtitle ?? texts.subtitle}
      hideLabel="Скрыть отдельное окно"
      onReturn={inMainWindow(props.onRestore)}
      onHide={pictureInPicture.close}
      notice={<ShareNotice isSmall />}
      failure={compactFailureText(room)}
      controls={
        <>
          <CompactControl
            icon={microphone.isOn ? MicrophoneGlyph : MicrophoneOffGlyph}
            label={microphone.isOn ? "Выключить микрофон" : "Включить микрофон"}
            look={microphone.isOn ? "on" : "off"}
            disabled={!microphone.isAvailable}
            onClick={microphone.toggle}
          />
          <CompactControl
            icon={camera.isOn ? VideoCameraGlyph : VideoOffGlyph}
            label={camera.isOn ? "Выключить камеру" : "Включить камеру"}
            look={camera.isOn ? "on" : "off"}
            disabled={!camera.isAvailable}
            onClick={camera.toggle}
          />
          <CompactControl
            icon={ScreenGlyph}
            label={screen.label}
            look={screen.isOn ? "on" : undefined}
            disabled={!screen.isAvailable}
            onClick={screen.toggle}
          />
          <CompactControl
            icon={HangupGlyph}
            label={exit.label}
            text={exit.label}
            look="leave"
            onClick={inMainWindow(exit.run)}
          />
        </>
      }
    >
      <SeparateStage title={title} />
    </CompactCall>
  );
}

function SeparateStage({ title }: { title: string }) {
  const { room, flags, stage, subtitle } = useCallPanel();
  const { screenShareTrack: screen, screenShareParticipant: sharer } = room;
  const { featured } = stage;
  if (sharer && flags.remoteShare) {
    const label = `${participantLabel(sharer)} показывает экран`;
    return <DesktopMiniParticipantTile label={label} track={screen} isScreen note={stoppedShareNote(room)} />;
  }
  if (!featured) return <CompactStatusTile name={title} status={subtitle} />;
  return (
    <DesktopMiniParticipantTile
      label={featured.label}
      avatarUrl={featured.avatarUrl}
      track={featured.isSelf && featured.hasVideo ? room.localVideoTrack : featured.videoTrack}
      isMirrored={featured.isSelf}
      isSpeaking={featured.speaking}
      microphoneMuted={featured.microphoneMuted}
    />
  );
}
