import { classNames } from "../../../../look/classNames.ts";
import { PhoneGlyph, VideoCameraGlyph } from "../../../../look/icons/glyphs.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { ConferenceToolbar } from "./ConferenceToolbar.tsx";
import { ConferenceLeaveButton } from "./controlButtons.tsx";
import type { ChromeProps } from "./useCallChromeAutoHide.ts";

interface CallFooterProps {
  chromeProps: ChromeProps;
  onMenuOpenChange: (isOpen: boolean) => void;
}

export function CallFooter({ chromeProps, onMenuOpenChange }: CallFooterProps) {
  const { flags, compact } = useCallPanel();
  const hasToolbar = !flags.incoming && (flags.live || flags.joinHereOffered);
  return (
    <footer className="callFooter" {...chromeProps}>
      {hasToolbar ? (
        <ConferenceToolbar onMenuOpenChange={onMenuOpenChange} />
      ) : (
        <div className={classNames("callControls callAnswers", compact && "callAnswers-compact")}>
          {flags.incoming ? <Answers /> : <WayOut />}
        </div>
      )}
    </footer>
  );
}

function Answers() {
  const { props, controls } = useCallPanel();
  const isVideo = props.call.kind === "video";
  return (
    <>
      {isVideo && (
        <button type="button" className="callAnswer" onClick={() => props.onAnswer(false)}>
          <PhoneGlyph />
          Только аудио
        </button>
      )}
      <button type="button" className="callAnswer callAnswer-primary" onClick={controls.join}>
        {isVideo ? <VideoCameraGlyph /> : <PhoneGlyph />}
        Принять
      </button>
      <ConferenceLeaveButton label="Отклонить" onClick={() => props.onDecline()} />
    </>
  );
}

function WayOut() {
  const { call, onLeave, onClose } = useCallPanel().props;
  if (call.status === "ringing") return <ConferenceLeaveButton label="Отменить вызов" onClick={() => onLeave()} />;
  return (
    <button type="button" className="callAnswer" onClick={() => onClose()}>
      Закрыть
    </button>
  );
}
