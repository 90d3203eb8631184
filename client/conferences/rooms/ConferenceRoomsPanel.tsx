import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import {
  isRoomParticipantAdmitted,
  type RoomParticipant,
  type RoomParticipantState,
} from "../../../shared/rooms/roomRecords.ts";
import { classNames } from "../../look/classNames.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { SelectField } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { useFocusHeir } from "../../look/controls/useFocusHeir.ts";
import {
  CloseGlyph,
  MicrophoneGlyph,
  MicrophoneOffGlyph,
  RoomGlyph,
  VideoCameraGlyph,
  VideoOffGlyph,
} from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { Conference } from "../../records/conference.ts";
import type { MeetingRoom, RoomAction, RoomAvailability } from "../../records/meetingRoom.ts";
import { useApp } from "../../runtime/context.ts";
import { ConferenceRooms } from "./ConferenceRooms.ts";
import "../roster/roster.css";
import "./conferenceRooms.css";

interface ConferenceRoomsPanelProps {
  conference: Conference;
  className?: string;
}

const STATES: Record<RoomParticipantState, string> = {
  requested: "Просит разрешение войти",
  invited: "Ждём подтверждения в комнате",
  joined: "В конференции",
  reconnecting: "Восстанавливает соединение",
  stopping: "Отключается",
  stopped: "Отключена",
};

const UNAVAILABLE: { [Value in RoomAvailability]?: string } = {
  busy: "Занята",
  offline: "ПК не в сети",
  disabled: "Отключена",
  unenrolled: "ПК не зарегистрирован",
};

/** Nothing for those who may not manage the rooms of a running meeting. */
export function ConferenceRoomsPanel({ conference, className }: ConferenceRoomsPanelProps) {
  const { active_session_id: sessionId, can_manage_rooms, status } = conference;
  if (!can_manage_rooms || !sessionId || status !== "ongoing") return null;
  return <RoomsPanel key={sessionId} conference={conference} sessionId={sessionId} className={className} />;
}

function RoomsPanel({ conference, sessionId, className }: ConferenceRoomsPanelProps & { sessionId: string }) {
  const app = useApp();
  const [list] = useState(() => new ConferenceRooms(app, sessionId));
  const { rooms, participants, enabled, actionError, loadError } = useStore(list.store);
  const [isInviting, setInviting] = useState(false);
  const [notice, setNotice] = useState("");
  const addButton = useRef<HTMLButtonElement>(null);
  const focusHeir = useFocusHeir(addButton);
  useEffect(() => list.watch(), [list]);
  useEffect(() => list.refresh(), [list, conference.room_participants]);
  const error = actionError || loadError;
  if (!enabled && participants.length === 0 && !error) return null;

  function closeForm() {
    setInviting(false);
    addButton.current?.focus();
  }
  async function invite(roomId: string) {
    setNotice("");
    if (!(await list.act(roomId, "invite"))) return;
    setNotice("Приглашение отправлено.");
    closeForm();
  }
  function act(participant: RoomParticipant, action: RoomAction) {
    setNotice("");
    void list.act(participant.room_id, action, participant);
  }

  return (
    <section className={classNames("conferenceRooms", className)} aria-label="Переговорные конференции" {...focusHeir}>
      <div className="rosterHead">
        <h2>
          Переговорные
          {participants.length > 0 && ` · ${participants.length}`}
        </h2>
        {enabled && (
          <TextButton
            ref={addButton}
            aria-expanded={isInviting}
            onClick={() => {
              setNotice("");
              setInviting(!isInviting);
            }}
          >
            Добавить переговорную
          </TextButton>
        )}
      </div>
      {error && <Banner variant="danger">{error}</Banner>}
      {notice && <Banner>{notice}</Banner>}
      {enabled && isInviting && (
        <InviteForm rooms={rooms} participants={participants} list={list} onInvite={invite} onClose={closeForm} />
      )}
      {participants.length > 0 && (
        <ul>
          {participants.map((participant) => (
            <RoomRow
              key={`${participant.room_id}:${participant.generation}`}
              participant={participant}
              list={list}
              onAction={(action) => act(participant, action)}
            />
          ))}
        </ul>
      )}
      {participants.some(isRoomParticipantAdmitted) && (
        <p className="conferenceRoomsNote">После вашего выхода комнаты останутся в звонке.</p>
      )}
    </section>
  );
}

interface InviteFormProps {
  rooms: readonly MeetingRoom[];
  participants: readonly RoomParticipant[];
  list: ConferenceRooms;
  onInvite: (roomId: string) => Promise<void>;
  onClose: () => void;
}

function InviteForm({ rooms, participants, list, onInvite, onClose }: InviteFormProps) {
  const busy = useStore(list.store, (state) => state.busy);
  const [roomId, setRoomId] = useState("");
  const takesPart = ({ id }: MeetingRoom) => participants.some(({ room_id }) => room_id === id);
  const canInvite = (room: MeetingRoom) => room.availability === "available" && !takesPart(room);
  const isBlocked = busy || !rooms.some((room) => room.id === roomId && canInvite(room));

  function send(event: FormEvent) {
    event.preventDefault();
    if (!isBlocked) void onInvite(roomId);
  }
  function handleKey(event: KeyboardEvent) {
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  }

  if (rooms.length === 0) {
    return (
      <div className="card conferenceRoomInvite">
        <p>Пока нет переговорных. Добавьте их в настройках пространства.</p>
        <Button size="small" autoFocus onClick={onClose} onKeyDown={handleKey}>
          Закрыть
        </Button>
      </div>
    );
  }
  return (
    <form className="card conferenceRoomInvite" onSubmit={send} onKeyDown={handleKey}>
      <SelectField
        label="Переговорная"
        hint="Подтвердите приглашение на ПК или планшете комнаты."
        autoFocus
        disabled={busy}
        value={roomId}
        onChange={(event) => setRoomId(event.target.value)}
      >
        <option value="">Выберите комнату</option>
        {rooms.map((room) => {
          const reason = takesPart(room) ? "В этой конференции" : UNAVAILABLE[room.availability];
          return (
            <option key={room.id} value={room.id} disabled={!canInvite(room)}>
              {room.name}
              {reason && ` · ${reason}`}
            </option>
          );
        })}
      </SelectField>
      <div className="conferenceRoomActions">
        <Button type="submit" size="small" variant="primary" busy={busy} disabled={isBlocked}>
          {busy ? "Отправляем…" : "Пригласить комнату"}
        </Button>
        <Button size="small" variant="quiet" onClick={onClose}>
          Отмена
        </Button>
      </div>
    </form>
  );
}

interface RoomRowProps {
  participant: RoomParticipant;
  list: ConferenceRooms;
  onAction: (action: RoomAction) => void;
}

function RoomRow({ participant, list, onAction }: RoomRowProps) {
  const busy = useStore(list.store, (state) => state.busy);
  const { name = "Переговорная", state, error_code: error, microphone_enabled, camera_enabled } = participant;
  const hasTrouble = Boolean(error) && error !== "ok";
  return (
    <li aria-label={name}>
      <ListRow
        className="rosterRow"
        icon={RoomGlyph}
        title={name}
        subtitle={
          <span role="status">
            {STATES[state]}
            {hasTrouble && " · Проверьте оборудование"}
          </span>
        }
        end={
          state === "requested" ? (
            <>
              <Button
                size="small"
                aria-label="Разрешить подключение"
                disabled={busy}
                onClick={() => onAction("approve")}
              >
                Разрешить
              </Button>
              <Button size="small" variant="quiet" disabled={busy} onClick={() => onAction("remove")}>
                Отклонить
              </Button>
            </>
          ) : (
            <>
              {isRoomParticipantAdmitted(participant) && (
                <>
                  <IconButton
                    icon={microphone_enabled ? MicrophoneGlyph : MicrophoneOffGlyph}
                    size="small"
                    label="Выключить микрофон"
                    disabled={busy || !microphone_enabled}
                    onClick={() => onAction("mute")}
                  />
                  <IconButton
                    icon={camera_enabled ? VideoCameraGlyph : VideoOffGlyph}
                    size="small"
                    label="Остановить камеру"
                    disabled={busy || !camera_enabled}
                    onClick={() => onAction("stop_video")}
                  />
                </>
              )}
              <IconButton
                icon={CloseGlyph}
                size="small"
                label="Удалить из конференции"
                disabled={busy || state === "stopping"}
                onClick={() => onAction("remove")}
              />
            </>
          )
        }
      />
    </li>
  );
}
