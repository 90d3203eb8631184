/*
 * Lets people ask for a meeting, answer an invitation, and steer the room's sources, equipment and
 * presence during a conference. The participant's state picks one of four views: the request form,
 * a notice of disconnecting, the invitation or the meeting controls. Nothing here changes the
 * meeting itself: each press goes to `onAction` together with the session, generation and revision
 * it was based on, and the result comes back as new props. One `blocked` flag, worked out at the
 * top, holds the other controls until earlier wishes are carried out, while leaving stays
 * possible.
 */
import { type FocusEvent, type FormEvent, useLayoutEffect, useRef, useState } from "react";
import type { RoomActions, RoomControlAction } from "../../../shared/rooms/roomBridge.ts";
import {
  isRoomParticipantAdmitted,
  type RoomControllerState,
  type RoomEquipment,
  type RoomLayout,
  type RoomParticipant,
} from "../../../shared/rooms/roomRecords.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { Slider } from "../../look/controls/Slider.tsx";
import { useUnavailable } from "../../look/controls/useUnavailable.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import {
  HangupGlyph,
  MicrophoneGlyph,
  MicrophoneOffGlyph,
  PhoneFillGlyph,
  RefreshGlyph,
  VideoCameraGlyph,
  VideoOffGlyph,
} from "../../look/icons/glyphs.ts";
import "../../calls/screens/panel/chrome/callControls.css";
import "../../calls/screens/panel/tiles/callTile.css";
import "./roomControls.css";

/**
 * The action's name fixes the type of its input, so "volume" cannot be sent with the input of
 * "camera".
 */
export type SendRoomAction = <Action extends RoomControlAction>(action: Action, input: RoomActions[Action][0]) => void;

interface RoomConferenceControlsProps {
  /**
   * `commands` are those still waiting to be carried out: a single one is enough to block the
   * controls.
   */
  state: Pick<RoomControllerState, "participant" | "commands" | "equipment">;
  busy: boolean;
  /** Turning a source off goes past everything that blocks the other controls. */
  stopsLocally?: boolean;
  /** The link is lost, and everything off until it is back. */
  isPaused?: boolean;
  onAction: SendRoomAction;
}

interface PartProps {
  participant: RoomParticipant;
  /** Something is not carried out yet. Leaving is never blocked. */
  blocked: boolean;
  onAction: SendRoomAction;
}

/** What can be done about the room's part in a meeting, at its computer and on its tablets alike. */
export function RoomConferenceControls(props: RoomConferenceControlsProps) {
  const { state, busy, stopsLocally = false, isPaused = false, onAction } = props;
  const { participant, commands = [], equipment } = state;
  // Without a participant, or once it has stopped, there is no meeting to act on, so a new one can
  // be asked for.
  if (!participant || participant.state === "stopped") return <JoinRequest busy={busy} onAction={onAction} />;
  // A room that is already disconnecting gets no buttons at all, not even the one for leaving.
  if (participant.state === "stopping") {
    return (
      <section className="roomCall">
        <h2 role="status">Переговорная отключается…</h2>
      </section>
    );
  }
  // Without an acknowledged revision the computer counts as caught up. Otherwise its absence would
  // block the controls for good.
  const { revision, acknowledged_revision = revision } = participant;
  const isAdmitted = isRoomParticipantAdmitted(participant);
  // With revision 3 and 2 acknowledged an admitted room is blocked, and with 3 and 3 it is free.
  // Before admission the revisions are not compared, so an invitation can be answered although
  // nothing has been acknowledged.
  const blocked = busy || commands.length > 0 || (isAdmitted && acknowledged_revision < revision);
  const part = { participant, blocked, onAction };
  return isAdmitted ? (
    <MeetingControls {...part} equipment={equipment} stopsLocally={stopsLocally} isPaused={isPaused} />
  ) : (
    <Invitation {...part} />
  );
}

function JoinRequest({ busy, onAction }: Pick<PartProps, "onAction"> & { busy: boolean }) {
  const [target, setTarget] = useState("");
  // Spaces alone do not count as a target. The text itself is sent untrimmed.
  const isBlocked = busy || !target.trim();

  function send(event: FormEvent) {
    event.preventDefault();
    // Checked again here, so that a submit which does not come from the button is held back as
    // well.
    if (!isBlocked) onAction("request", { target });
  }

  return (
    <form className="roomForm" onSubmit={send}>
      <TextField
        label="Ссылка или ID конференции"
        autoComplete="off"
        value={target}
        onChange={(event) => setTarget(event.target.value)}
      />
      <Button type="submit" variant="primary" size="large" disabled={isBlocked}>
        Запросить подключение
      </Button>
      <p className="roomNote">Менеджер должен одобрить запрос. До подтверждения в комнате звук и видео выключены.</p>
    </form>
  );
}

/**
 * Serves two states: an invitation, which can be accepted with chosen sources, and a request that
 * waits for the manager, where leaving is all that can be done.
 */
function Invitation({ participant, blocked, onAction }: PartProps) {
  // Both choices live here until accepting sends them. Unchecking one sends nothing by itself.
  const [microphone, setMicrophone] = useState(true);
  const [camera, setCamera] = useState(true);
  // Spread on the accept button alone, so the choices and leaving remain usable while something is
  // pending.
  const whileBlocked = useUnavailable(blocked, {});
  const isInvited = participant.state === "invited";
  return (
    <section className="roomCall">
      <span className="roomBell" data-tone="10" aria-hidden>
        {isInvited && (
          <span className="ringWaves">
            <i />
            <i />
            <i />
          </span>
        )}
        <span>
          <PhoneFillGlyph />
        </span>
      </span>
      <div>
        <h2>{isInvited ? "Переговорную приглашают в конференцию." : "Ожидаем разрешения менеджера конференции."}</h2>
        {isInvited && (
          <div className="roomChoices">
            <Checkbox label="Микрофон при подключении" checked={microphone} onChange={setMicrophone} />
            <Checkbox label="Камера при подключении" checked={camera} onChange={setCamera} />
          </div>
        )}
        <div className="roomActions">
          {isInvited && (
            <button
              type="button"
              className="callAnswer callAnswer-primary"
              onClick={() =>
                onAction("accept", {
                  ...targetOf(participant),
                  microphone_enabled: microphone,
                  camera_enabled: camera,
                })
              }
              {...whileBlocked}
            >
              <VideoCameraGlyph />
              Принять и подключиться
            </button>
          )}
          <LeaveButton participant={participant} onAction={onAction} />
        </div>
      </div>
    </section>
  );
}

function MeetingControls({
  participant,
  blocked,
  equipment,
  stopsLocally,
  isPaused,
  onAction,
}: PartProps & { equipment?: RoomEquipment; stopsLocally: boolean; isPaused: boolean }) {
  const target = targetOf(participant);
  // A flag that is missing counts as off, so the switch offers to turn that source on.
  const { microphone_enabled = false, camera_enabled = false } = participant;
  const on = { microphone: microphone_enabled, camera: camera_enabled };
  // Follows `blocked`, the same flag that disables the fields inside the wrapper it is spread on.
  const focusBack = useFocusBack(blocked);

  // The caller picks the icon and label from `on`, and a press sends the opposite of `on`. A pause
  // makes the switch look off but alters neither the label nor what is sent.
  const sourceSwitch = (source: "microphone" | "camera", icon: Glyph, label: string) => {
    // A local stop is for a source that is on. Turning one on, or either change without
    // `stopsLocally`, goes through "media" and waits for `blocked`.
    const stopsNow = stopsLocally && on[source];
    // "media" carries both flags, so the other source is repeated unchanged: with both on, a press
    // on the microphone gives microphone false and camera true.
    const wanted = { ...on, [source]: !on[source] };
    return (
      <SourceSwitch
        icon={icon}
        label={label}
        isOn={on[source] && !isPaused}
        disabled={blocked && !stopsNow}
        onClick={() =>
          stopsNow
            ? onAction("stop-input", { ...target, source })
            : onAction("media", { ...target, microphone_enabled: wanted.microphone, camera_enabled: wanted.camera })
        }
      />
    );
  };

  return (
    <section className="roomControls">
      <p className="roomState" role="status" data-waiting={blocked || undefined}>
        <i />
        <span>
          {isPaused || participant.state === "reconnecting"
            ? "Восстанавливаем соединение…"
            : "Переговорная в конференции"}
          {blocked && !isPaused && " · Ожидаем подтверждения ПК"}
        </span>
      </p>
      <div className="roomSwitches">
        {on.microphone
          ? sourceSwitch("microphone", MicrophoneGlyph, "Выключить микрофон")
          : sourceSwitch("microphone", MicrophoneOffGlyph, "Включить микрофон")}
        {on.camera
          ? sourceSwitch("camera", VideoCameraGlyph, "Остановить камеру")
          : sourceSwitch("camera", VideoOffGlyph, "Включить камеру")}
      </div>
      <div className="roomSettings" {...focusBack}>
        <EquipmentControls participant={participant} equipment={equipment} blocked={blocked} onAction={onAction} />
        <Button variant="quiet" icon={RefreshGlyph} disabled={blocked} onClick={() => onAction("retry", target)}>
          Повторить подключение камеры
        </Button>
      </div>
      <p className="roomNote">
        Переговорная продолжает работать, когда другие участники выходят. Для завершения нажмите «Выйти».
      </p>
      <LeaveButton participant={participant} onAction={onAction} />
    </section>
  );
}

/** Every change disables the fields for a moment, which takes the focus from the one that was used. */
function useFocusBack(disabled: boolean) {
  // The field that last had the focus, kept in a ref because remembering it needs no new render.
  const focused = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    // Runs after the fields have been enabled in the page, since a disabled one cannot take the
    // focus. The focus is moved only if it has fallen back to the body, so whoever has gone on to
    // another control is not pulled back.
    if (!disabled && document.activeElement === document.body) focused.current?.focus();
  }, [disabled]);
  return {
    // React's focus events bubble, so one pair of handlers on the wrapper covers every field
    // within it.
    onFocus: ({ target }: FocusEvent<HTMLElement>) => void (focused.current = target),
    // A blur caused by disabling keeps the field remembered. Any other blur means the person left
    // it, so it is forgotten.
    onBlur: ({ target }: FocusEvent<HTMLElement>) => void (target.matches(":disabled") || (focused.current = null)),
  };
}

function SourceSwitch({
  icon: Icon,
  label,
  isOn,
  disabled,
  onClick,
}: {
  icon: Glyph;
  label: string;
  /**
   * Decides the look alone. What a press does is settled by `onClick`.
   */
  isOn: boolean;
  disabled: boolean;
  onClick: () => void;
}) {
  return (
    <button
      type="button"
      className="roomSwitch"
      // The label tells what a press does. "Выключить микрофон, нажата" would sound like a closed microphone.
      data-on={isOn}
      onClick={onClick}
      {...useUnavailable(disabled, {})}
    >
      <span>
        <Icon />
      </span>
      {label}
    </button>
  );
}

/** A tablet may not have heard of the equipment yet: then the room has what a new one starts with. */
function EquipmentControls({ participant, equipment, blocked, onAction }: PartProps & { equipment?: RoomEquipment }) {
  const target = targetOf(participant);
  // Without equipment there is no list of cameras to choose from, so that field is left out, while
  // volume shows 0.7 and the layout "grid".
  return (
    <>
      {equipment && (
        <SelectField
          label="Камера"
          disabled={blocked}
          value={equipment.selected_camera}
          onChange={(event) => onAction("camera", { ...target, camera_id: event.target.value })}
        >
          <option value="" disabled>
            Выберите камеру
          </option>
          {equipment.cameras.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </SelectField>
      )}
      <Volume
        stored={equipment?.volume ?? 0.7}
        disabled={blocked}
        onChange={(volume) => onAction("volume", { ...target, volume })}
      />
      <SelectField
        label="Вид"
        disabled={blocked}
        value={equipment?.layout ?? "grid"}
        onChange={(event) => onAction("layout", { ...target, layout: event.target.value as RoomLayout })}
      >
        <option value="grid">Все участники</option>
        <option value="speaker">Активный участник</option>
      </SelectField>
    </>
  );
}

interface VolumeProps {
  /**
   * The volume as the room's state has it, from 0 to 1. The slider may differ from it during a
   * drag.
   */
  stored: number;
  disabled: boolean;
  onChange: (volume: number) => void;
}

/** Sent when it is let go, not at every step on the way. */
function Volume({ stored, disabled, onChange }: VolumeProps) {
  // The position on screen, which moves with every step of the slider without anything being sent.
  const [volume, setVolume] = useState(stored);
  // What was set elsewhere replaces what was begun here.
  const [known, setKnown] = useState(stored);
  // Setting state during render makes React render again at once, before the old value is shown.
  // `known` has to be updated too, or the condition would hold forever. For example, with 0.5
  // stored and the slider dragged to 0.3, a stored 0.8 from elsewhere moves the slider to 0.8.
  if (stored !== known) {
    setKnown(stored);
    setVolume(stored);
  }
  // Called when a pointer or a key is released, so a held arrow key sends one value at the end. A
  // release that leaves the volume as stored, such as that of a Tab key arriving here, sends
  // nothing.
  const settle = () => volume !== stored && onChange(volume);
  return (
    <div className="roomVolume" onPointerUp={settle} onKeyUp={settle}>
      <Slider
        label="Громкость Велмо"
        min={0}
        max={1}
        step={0.05}
        value={volume}
        disabled={disabled}
        onChange={setVolume}
      />
    </div>
  );
}

/**
 * Takes no `blocked`, so neither view that uses it can disable leaving by accident.
 */
function LeaveButton({ participant, onAction }: Pick<PartProps, "participant" | "onAction">) {
  return (
    <button type="button" className="callLeave" onClick={() => onAction("leave", targetOf(participant))}>
      <HangupGlyph />
      Выйти из конференции
    </button>
  );
}

/**
 * Names the exact state a press was based on. `isRoomCommandCurrent` compares the same three
 * values for commands from tablets, so one made from an outdated view is not carried out.
 */
function targetOf({ session_id, generation, revision }: RoomParticipant) {
  return { session_id, generation, revision };
}
