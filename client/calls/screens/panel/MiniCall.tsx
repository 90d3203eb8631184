import { ExternalLinkGlyph } from "../../../look/icons/glyphs.ts";
import { CompactFailure } from "../compact/CompactFailure.tsx";
import { compactFailureText } from "../compact/compactFailureText.ts";
import { ConferenceControlButton, ConferenceLeaveButton, MediaButton } from "./chrome/controlButtons.tsx";
import { ShareNotice } from "./chrome/ShareNotice.tsx";
import { useCallPanel } from "./model/CallPanelModel.ts";
import { ScreenShareStage } from "./stage/ScreenShareStage.tsx";
import { StageTile } from "./stage/StageTile.tsx";

/** The call in a corner: one picture and the controls. */
export function MiniCall() {
  const { room, flags, controls, pictureInPicture } = useCallPanel();
  return (
    <>
      <ShareNotice isSmall />
      <CompactFailure sentence={compactFailureText(room)} />
      <MiniStage />
      <div className="miniCallControls" role="toolbar" aria-label="Управление звонком">
        <MediaButton media="microphone" />
        <MediaButton media="camera" />
        <MediaButton media="screen" />
        {pictureInPicture.isOffered && (
          <ConferenceControlButton
            icon={ExternalLinkGlyph}
            title="Открыть отдельное окно"
            active={pictureInPicture.isOpen}
            onClick={pictureInPicture.open}
          />
        )}
        <ConferenceLeaveButton
          label={controls.exit.label}
          aria-label={flags.inCall ? "Выйти из звонка" : "Закрыть звонок"}
          onClick={controls.exit.run}
        />
      </div>
    </>
  );
}

function MiniStage() {
  const { flags, stage, title, subtitle } = useCallPanel();
  // One's own screen would show this very picture, in place of those who watch it.
  if (flags.remoteShare) return <ScreenShareStage />;
  if (stage.featured) return <StageTile key={stage.featured.identity} tile={stage.featured} featured />;
  return (
    <div className="callTile callTile-overflow">
      <strong>{title}</strong>
      {subtitle}
    </div>
  );
}
