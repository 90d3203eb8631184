import { classNames } from "../../../../look/classNames.ts";
import { holdPresses } from "../../../../look/controls/holdPresses.ts";
import type { Glyph } from "../../../../look/icons/glyph.tsx";
import { HangupGlyph, PhoneGlyph, VideoCameraGlyph } from "../../../../look/icons/glyphs.ts";
import { Spinner } from "../../../../look/status/Spinner.tsx";
import { usePress } from "../../usePress.ts";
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
        // A call comes when it likes, over whatever one was about to press.
        <div
          key={String(flags.incoming)}
          ref={holdPresses}
          className={classNames("callControls callAnswers", compact && "callAnswers-compact")}
        >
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
      {isVideo && <AnswerButton icon={PhoneGlyph} label="Только аудио" act={() => props.onAnswer(false)} />}
      <AnswerButton
        className="callAnswer callAnswer-primary"
        icon={isVideo ? VideoCameraGlyph : PhoneGlyph}
        label="Принять"
        act={controls.join}
      />
      <AnswerButton className="callLeave" icon={HangupGlyph} label="Отклонить" act={() => props.onDecline()} />
    </>
  );
}

interface AnswerButtonProps {
  className?: string;
  icon: Glyph;
  label: string;
  act: () => unknown;
}

function AnswerButton({ className = "callAnswer", icon: Icon, label, act }: AnswerButtonProps) {
  const [isUnderWay, press] = usePress(act);
  return (
    <button type="button" className={className} aria-busy={isUnderWay || undefined} onClick={press}>
      {isUnderWay ? <Spinner /> : <Icon />}
      {label}
    </button>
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
