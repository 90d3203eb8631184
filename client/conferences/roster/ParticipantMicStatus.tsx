import { classNames } from "../../look/classNames.ts";
import { MicrophoneGlyph, MicrophoneOffGlyph } from "../../look/icons/glyphs.ts";
import type { ParticipantMicState } from "./microphoneRules.ts";

export function ParticipantMicStatus({ state }: { state: ParticipantMicState }) {
  const Icon = state.muted ? MicrophoneOffGlyph : MicrophoneGlyph;
  return (
    <span
      className={classNames("micState", !state.muted && "micState-on", state.inactive && "micState-inactive")}
      role="img"
      aria-label={state.label}
      title={state.label}
    >
      <Icon size="small" />
    </span>
  );
}
