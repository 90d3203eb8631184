import type { ReactNode } from "react";
import type { Glyph } from "../../../../look/icons/glyph.tsx";
import {
  ChevronDownGlyph,
  CollapseGlyph,
  DrawGlyph,
  ExternalLinkGlyph,
  GridGlyph,
  ScreenGlyph,
  SpeakerGlyph,
} from "../../../../look/icons/glyphs.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { GallerySettingsSection } from "../stage/GallerySettingsSection.tsx";
import { ShareLayoutControls } from "../stage/ShareLayoutControls.tsx";
import { DeviceChoice } from "./DeviceChoice.tsx";
import { MeetingEntries } from "./MeetingControls.tsx";
import { menuEntries } from "./menuEntries.tsx";

/** What is seldom needed, and in a narrow panel what the bar has no room for. */
export function MoreMenu({ onDone, onDraw }: { onDone: () => void; onDraw: () => void }) {
  const { props, room, flags, controls, stage, drawing, compact, pictureInPicture } = useCallPanel();
  const { screen, minimizeOrCloseCall } = controls;
  const offersScreen = flags.screenShareHere || (flags.conference && room.canScreenShare) || screen.isOn;

  const entry = menuEntries(onDone);

  return (
    <>
      {props.conference && <MeetingEntries conference={props.conference} compact={compact} entry={entry} />}
      {compact && offersScreen && entry(ScreenGlyph, screen.label, screen.toggle, !screen.isAvailable)}
      {compact && drawing.canDraw && entry(DrawGlyph, drawing.isDrawing ? "Закончить рисование" : "Рисовать", onDraw)}
      {compact && props.onMinimize && entry(CollapseGlyph, minimizeOrCloseCall.label, minimizeOrCloseCall.run)}
      {pictureInPicture.isOffered && entry(ExternalLinkGlyph, "Отдельное окно", pictureInPicture.open)}
      {flags.roomChrome && (
        <MenuGroup icon={GridGlyph} title="Вид комнаты">
          {compact && stage.layout.kind === "share" && <ShareLayoutControls onControlRequested={onDone} />}
          <GallerySettingsSection />
        </MenuGroup>
      )}
      {compact && (
        <MenuGroup icon={SpeakerGlyph} title="Настройки звука">
          <DeviceChoice onDone={onDone} />
        </MenuGroup>
      )}
    </>
  );
}

function MenuGroup({ icon: Icon, title, children }: { icon: Glyph; title: string; children: ReactNode }) {
  return (
    <details className="callMenuGroup" name="callMenuGroup">
      <summary className="menuItem">
        <Icon />
        <span>{title}</span>
        <ChevronDownGlyph />
      </summary>
      {children}
    </details>
  );
}
