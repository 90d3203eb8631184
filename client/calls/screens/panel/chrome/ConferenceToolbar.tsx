import { type MouseEvent, useEffect, useState } from "react";
import {
  ChevronUpGlyph,
  DrawGlyph,
  MoreGlyph,
  PersonAddGlyph,
  PhoneGlyph,
  RefreshGlyph,
} from "../../../../look/icons/glyphs.ts";
import { Popover } from "../../../../look/overlays/Popover.tsx";
import { countOf } from "../../../../look/plural.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { ConferenceControlButton, ConferenceLeaveButton, MediaButton } from "./controlButtons.tsx";
import { DeviceChoice } from "./DeviceChoice.tsx";
import { DrawingMenu } from "./DrawingMenu.tsx";
import { InviteMenu } from "./InviteMenu.tsx";
import { MeetingControls, PeopleMenu, RecordingControl, UNREAD } from "./MeetingControls.tsx";
import { MoreMenu } from "./MoreMenu.tsx";
import "./callMenus.css";

type ToolbarMenu = keyof typeof MENU_LABELS;

const MENU_LABELS = {
  audio: "Настройки звука",
  people: "Приглашение участников",
  invite: "Добавить участника",
  draw: "Рисовать",
  more: "Дополнительно",
};
const FIRST_CONTROL = ":is(input, button):enabled, summary";
/** Clears the bar's own padding. */
const MENU_GAP_PX = 16;

export function ConferenceToolbar({ onMenuOpenChange }: { onMenuOpenChange: (isOpen: boolean) => void }) {
  const { props, room, flags, controls, drawing, compact } = useCallPanel();
  const [open, setOpen] = useState<{ menu: ToolbarMenu; anchor: Element; compact: boolean } | null>(null);
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const close = () => setOpen(null);
  // The button of the chat itself has no place in a narrow bar.
  const unreadCount = (compact && props.conference?.unreadCount) || 0;
  if (open && (open.compact !== compact || !room.joined || (open.menu === "invite" && !flags.canInvite))) close();

  /** In a narrow bar the anchor is the button of the menu that this came from. */
  function draw(anchor: Element) {
    if (drawing.isDrawing || !drawing.hasMenu) return drawing.setDrawing(!drawing.isDrawing);
    drawing.wake();
    setOpen({ menu: "draw", anchor, compact });
  }

  const isOpen = open !== null;
  useEffect(() => {
    onMenuOpenChange(isOpen);
    return () => onMenuOpenChange(false);
  }, [isOpen, onMenuOpenChange]);

  const trigger = (menu: ToolbarMenu) =>
    ({
      "aria-haspopup": "dialog",
      "aria-expanded": open?.menu === menu,
      onClick({ currentTarget: anchor }: MouseEvent) {
        if (open?.menu === menu) return close();
        if (menu !== "invite") room.refreshDevices();
        setOpen({ menu, anchor, compact });
      },
    }) as const;

  return (
    <div className="callControls fixedHeight" role="group" aria-label="Управление звонком">
      {room.joined && (
        <>
          <MediaButton media="microphone" captioned />
          {!compact && (
            <ConferenceControlButton
              className="callControl-more"
              icon={ChevronUpGlyph}
              title={MENU_LABELS.audio}
              {...trigger("audio")}
            />
          )}
          {flags.videoRoom && <MediaButton media="camera" captioned />}
          {props.conference && (
            <MeetingControls conference={props.conference} compact={compact} invites={trigger("people")} />
          )}
          {flags.canInvite && (
            <ConferenceControlButton
              icon={PersonAddGlyph}
              label="Добавить"
              title={MENU_LABELS.invite}
              {...trigger("invite")}
            />
          )}
          {!compact && flags.screenShareHere && <MediaButton media="screen" captioned />}
          {!compact && drawing.canDraw && (
            <ConferenceControlButton
              icon={DrawGlyph}
              label="Рисовать"
              active={drawing.isDrawing}
              aria-expanded={drawing.hasMenu ? open?.menu === "draw" : undefined}
              onClick={({ currentTarget }) => (open?.menu === "draw" ? close() : draw(currentTarget))}
            />
          )}
          {!compact && props.conference && <RecordingControl conference={props.conference} />}
          <ConferenceControlButton
            icon={MoreGlyph}
            label="Ещё"
            title={unreadCount > 0 ? `Ещё: ${countOf(unreadCount, UNREAD)} в чате` : undefined}
            {...trigger("more")}
          >
            {unreadCount > 0 && <i className="callControlDot" />}
          </ConferenceControlButton>
        </>
      )}
      {flags.joinHereOffered && (
        <button type="button" className="callAnswer callAnswer-primary" onClick={controls.join}>
          <PhoneGlyph />
          Войти
        </button>
      )}
      {flags.reconnectOffered && (
        <ConferenceControlButton
          className="callControl-urged"
          icon={RefreshGlyph}
          label="Заново"
          title="Подключиться заново"
          onClick={() => room.retryConnection()}
        />
      )}
      {!compact && <ConferenceLeaveButton label={controls.exit.label} onClick={controls.exit.run} />}
      {open && (
        <Popover
          key={open.menu}
          className="callMenu"
          anchor={open.anchor}
          side="above"
          align="center"
          gap={MENU_GAP_PX}
          label={MENU_LABELS[open.menu]}
          initialFocus={FIRST_CONTROL}
          onClose={close}
        >
          {open.menu === "audio" && <DeviceChoice onDone={close} />}
          {open.menu === "people" && props.conference && <PeopleMenu conference={props.conference} onDone={close} />}
          {open.menu === "invite" && <InviteMenu ticked={ticked} onTick={setTicked} onDone={close} />}
          {open.menu === "draw" && <DrawingMenu onDone={close} />}
          {open.menu === "more" && <MoreMenu onDone={close} onDraw={() => draw(open.anchor)} />}
        </Popover>
      )}
    </div>
  );
}
