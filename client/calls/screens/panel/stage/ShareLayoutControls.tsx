import { IconButton } from "../../../../look/controls/IconButton.tsx";
import { Segments } from "../../../../look/controls/Segments.tsx";
import { glyph } from "../../../../look/icons/glyph.tsx";
import { CollapseGlyph, ExpandGlyph } from "../../../../look/icons/glyphs.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { RemoteControlRequest } from "../RemoteControlParts.tsx";

const StripTopIcon = glyph({
  line: "M6 11h12a2.6 2.6 0 0 1 2.6 2.6v3.8A2.6 2.6 0 0 1 18 20H6a2.6 2.6 0 0 1-2.6-2.6v-3.8A2.6 2.6 0 0 1 6 11zM4 4.4h2.8v2.8H4zM10.6 4.4h2.8v2.8h-2.8zM17.2 4.4H20v2.8h-2.8z",
});
const StripRightIcon = glyph({
  line: "M6 4h5a2.6 2.6 0 0 1 2.6 2.6v10.8A2.6 2.6 0 0 1 11 20H6a2.6 2.6 0 0 1-2.6-2.6V6.6A2.6 2.6 0 0 1 6 4zM17.4 4.2h2.8V7h-2.8zM17.4 10.6h2.8v2.8h-2.8zM17.4 17h2.8v2.8h-2.8z",
});

const CALL_PLACES = [
  { value: "top", word: "сверху", icon: StripTopIcon },
  { value: "right", word: "справа", icon: StripRightIcon },
] as const;

const CONFERENCE_PLACES = [
  { value: "top", label: "Сверху", name: "Участники: сверху" },
  { value: "right", label: "Справа", name: "Участники: справа" },
  { value: "floating", label: "Поверх", name: "Участники: поверх" },
] as const;

/** Where the tiles stand beside a shared screen, and the way to full screen. */
export function ShareLayoutControls({ onControlRequested }: { onControlRequested?: () => void }) {
  const { props, flags, fullscreen } = useCallPanel();
  const isFullscreen = fullscreen.target?.kind === "screen-share";
  return (
    <div className="callShareControls" role="group" aria-label="Расположение участников и полноэкранный режим">
      <RemoteControlRequest onRequested={onControlRequested} />
      {!props.isPhoneLayout && (flags.conference ? <ConferenceShareLayoutControls /> : <CallShareLayoutControls />)}
      <IconButton
        icon={isFullscreen ? CollapseGlyph : ExpandGlyph}
        label={isFullscreen ? "Закрыть полноэкранный режим" : "Открыть показ экрана на весь экран"}
        title={isFullscreen ? "Закрыть полноэкранный режим" : "На весь экран"}
        aria-pressed={isFullscreen}
        onClick={fullscreen.toggleScreenShareFullscreen}
      />
    </div>
  );
}

function ConferenceShareLayoutControls() {
  const { stripPlacement, preferences } = useCallPanel().stage;
  return (
    <Segments
      label="Вид участников"
      options={CONFERENCE_PLACES}
      value={stripPlacement}
      onChange={preferences.setStripPlacement}
    />
  );
}

function CallShareLayoutControls() {
  const { stripPlacement, setStripPlacement } = useCallPanel().stage.preferences;
  return CALL_PLACES.map(({ value, word, icon }) => {
    const isChosen = stripPlacement === value;
    return (
      <IconButton
        key={value}
        icon={icon}
        label={isChosen ? "Вернуть автоматическое расположение участников" : `Показать участников ${word}`}
        title={`Участники ${word}`}
        aria-pressed={isChosen}
        onClick={() => setStripPlacement(isChosen ? "auto" : value)}
      />
    );
  });
}
