import { TextButton } from "../../../../look/controls/Button.tsx";
import { IconButton } from "../../../../look/controls/IconButton.tsx";
import { Segments } from "../../../../look/controls/Segments.tsx";
import { CloseGlyph, CollapseGlyph, ExpandGlyph } from "../../../../look/icons/glyphs.ts";
import { Spinner } from "../../../../look/status/Spinner.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { ShareLayoutControls } from "../stage/ShareLayoutControls.tsx";
import { ConferenceLeaveButton } from "./controlButtons.tsx";
import { MeetingStatus, WorkspaceToggle } from "./MeetingStatus.tsx";
import type { ChromeProps } from "./useCallChromeAutoHide.ts";

export function CallHeader({ chromeProps }: { chromeProps: ChromeProps }) {
  const { props, room, flags, drawing, compact, fullscreen, title, subtitle, ...playback } = useCallPanel();
  const { playbackMuted, togglePlayback } = playback;
  const keepsShareControls = flags.conference && fullscreen.target?.kind === "screen-share";
  const hasExit = fullscreen.target !== null && !keepsShareControls;
  const isConnecting = room.roomState === "connecting" || room.roomState === "reconnecting";
  return (
    <header className="callHeader" {...chromeProps}>
      <div className="callTitle">
        <h2>{title}</h2>
        {props.conference && <MeetingStatus conference={props.conference} />}
        <p role="status">
          <span>{subtitle}</span>
          {isConnecting && props.call.status === "active" && <Spinner />}
        </p>
      </div>
      {props.call.presentation_only && (
        <p className="callPresenting">
          Только презентация ·{" "}
          <TextButton onClick={togglePlayback}>
            {playbackMuted ? "Включить звук на ноутбуке" : "Выключить звук на ноутбуке"}
          </TextButton>
        </p>
      )}
      {drawing.sheetId && flags.hasSharedScreen && <SurfaceSwitch />}
      {props.conference && !hasExit && (
        <WorkspaceToggle conference={props.conference} compact={compact} fillsScreen={fullscreen.target !== null} />
      )}
      {compact ? <CompactActions /> : !hasExit && <WideActions />}
      {hasExit && (
        <IconButton
          icon={CollapseGlyph}
          label="Выйти из полноэкранного режима"
          onClick={fullscreen.exitFullscreenTarget}
        />
      )}
    </header>
  );
}

const SURFACES = [
  { value: "screen", label: "Экран" },
  { value: "sheet", label: "Лист" },
] as const;

function SurfaceSwitch() {
  const { drawing, sheetControls } = useCallPanel();
  return (
    <Segments
      label="Показывать в комнате"
      options={SURFACES}
      value={drawing.sheetShown ? "sheet" : "screen"}
      onChange={(surface) => (surface === "sheet" ? void sheetControls.openDrawingSheet() : drawing.showScreen())}
    />
  );
}

function WideActions() {
  const { stage, controls } = useCallPanel();
  const { label, run } = controls.minimizeOrCloseCall;
  return (
    <>
      {stage.layout.kind === "share" && <ShareLayoutControls />}
      <IconButton icon={CloseGlyph} label={label} onClick={run} />
    </>
  );
}

function CompactActions() {
  const { props, flags, controls, fullscreen } = useCallPanel();
  if (flags.incoming || flags.ended) return null;
  return (
    <>
      {flags.hasSharedScreen && !props.isPhoneLayout && !fullscreen.target && (
        <IconButton
          icon={ExpandGlyph}
          label="Во весь экран"
          title="Открыть комнату на весь экран"
          onClick={fullscreen.toggleRoomFullscreen}
        />
      )}
      <ConferenceLeaveButton label={controls.exit.label} onClick={controls.exit.run} />
    </>
  );
}
