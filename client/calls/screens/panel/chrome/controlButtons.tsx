import type { ComponentProps } from "react";
import { classNames } from "../../../../look/classNames.ts";
import { useUnavailable } from "../../../../look/controls/useUnavailable.ts";
import type { Glyph } from "../../../../look/icons/glyph.tsx";
import { HangupGlyph, MicrophoneGlyph, MicrophoneOffGlyph, ScreenGlyph } from "../../../../look/icons/glyphs.ts";
import { VideoCameraGlyph, VideoOffGlyph } from "../../../../look/icons/glyphs.ts";
import { Spinner } from "../../../../look/status/Spinner.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";
import "./callControls.css";

/** Children (a small badge) lie over the icon's corner. */
interface ControlButtonProps extends ComponentProps<"button"> {
  icon: Glyph;
  /** Under the icon. Where there is no room for it, `title` alone names the button. */
  label?: string;
  active?: boolean;
  /** It still takes a press: whoever opened the microphone by mistake must not have to wait to close it. */
  busy?: boolean;
}

const MEDIA_LOOKS = {
  microphone: { caption: "Микрофон", on: MicrophoneGlyph, off: MicrophoneOffGlyph },
  camera: { caption: "Камера", on: VideoCameraGlyph, off: VideoOffGlyph },
  screen: { caption: "Экран", on: ScreenGlyph, off: ScreenGlyph },
};

export function ConferenceControlButton(props: ControlButtonProps) {
  const { icon: Icon, label, title = label, active, busy, disabled, className, children, ...button } = props;
  return (
    <button
      type="button"
      className={classNames("callControl", className)}
      title={title}
      aria-label={title}
      aria-pressed={active}
      aria-busy={busy || undefined}
      {...button}
      {...useUnavailable(disabled, button)}
    >
      {busy ? <Spinner /> : <Icon />}
      {label && <span>{label}</span>}
      {children}
    </button>
  );
}

export function MediaButton({ media, captioned }: { media: keyof typeof MEDIA_LOOKS; captioned?: boolean }) {
  const control = useCallPanel().controls[media];
  const look = MEDIA_LOOKS[media];
  return (
    <ConferenceControlButton
      className={`callControl-${media}`}
      icon={control.isOn ? look.on : look.off}
      label={captioned ? look.caption : undefined}
      title={control.label}
      // "Выключить микрофон, нажата" would sound like a closed microphone.
      data-on={control.isOn}
      busy={control.isPending}
      disabled={!control.isAvailable}
      onClick={control.toggle}
    />
  );
}

export function ConferenceLeaveButton({ label, ...button }: ComponentProps<"button"> & { label: string }) {
  return (
    <button type="button" className="callLeave" {...button}>
      <HangupGlyph />
      {label}
    </button>
  );
}
