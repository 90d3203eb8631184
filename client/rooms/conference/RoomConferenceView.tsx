/*
 * Shows one meeting on the wall: a RoomMeeting is made at the first drawing, joined in an effect
 * and then told of each new snapshot. Its store carries the connection and the errors, while
 * people, tiles and sounds are read directly from the media library's room at each drawing. That
 * room changes in place, unseen by React, so a change in it appears only when something else
 * redraws the view.
 */
import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import { trackAttachmentKey } from "../../calls/engine/participants/audioTracks.ts";
import { useTrackVideoElement } from "../../calls/screens/panel/tiles/videoBinding.ts";
import { PEOPLE, ROOMS } from "../../calls/state/conferences/attendanceRules.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { desktopSetWindowFullscreen } from "../../core/desktop/windows.ts";
import { classNames } from "../../look/classNames.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ExpandGlyph, ScreenGlyph } from "../../look/icons/glyphs.ts";
import { countOf } from "../../look/plural.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { describeRoomError } from "../app/roomErrorTexts.ts";
import { RoomAudioOutput } from "./RoomAudioOutput.tsx";
import { RoomMeeting } from "./RoomMeeting.ts";
import {
  chooseRoomTiles,
  isMeetingRoom,
  listRoomTiles,
  listSounds,
  presentParticipants,
  type RoomTile,
} from "./roomTiles.ts";
import "../../calls/screens/panel/tiles/callTile.css";
import "./roomMeeting.css";

/** The meeting on the room's screen. It is mounted anew for each participation. */
export function RoomConferenceView({ snapshot }: { snapshot: RoomSnapshot }) {
  // Serves as the key below, so a retry from 0 to 1 discards the whole view with its meeting,
  // error and pin, and a new meeting joins from the start.
  const [attempt, setAttempt] = useState(0);
  return <ConnectedView key={attempt} snapshot={snapshot} onReconnect={() => setAttempt(attempt + 1)} />;
}

function ConnectedView({ snapshot, onReconnect }: { snapshot: RoomSnapshot; onReconnect: () => void }) {
  // Only the first snapshot reaches the constructor. Later ones come through follow, so a change
  // of settings does not cost a new connection.
  const [meeting] = useState(() => new RoomMeeting(snapshot));
  const [pinnedId, setPinnedId] = useState("");
  const { connected, error } = useStore(meeting.store);
  const { room, publisher } = meeting;
  const { volume, speakerId, layout } = snapshot.config;
  // What join returns is the clean-up that runs when the view goes, which the confirmation of a
  // pause depends on. Effects run in the order they are written, so the meeting is joined before
  // it first follows a snapshot.
  useEffect(() => meeting.join(), [meeting]);
  useEffect(() => meeting.follow(snapshot), [meeting, snapshot]);

  const participants = presentParticipants(room);
  // Rooms are counted apart from people: five participants of whom two are rooms appear as three
  // people and two rooms.
  const roomCount = participants.filter(isMeetingRoom).length;
  // If the pinned tile has gone, its id simply matches none of those drawn, and no tile is marked
  // as pinned.
  const tiles = chooseRoomTiles(listRoomTiles(participants, snapshot.name), layout, pinnedId);
  // A window that was closed has ended the share by itself.
  const isSharing = room.localParticipant.isScreenShareEnabled;
  // The share button asks for the opposite of what the media room reports, not of a flag kept
  // here. The message about reconnecting is held back while there is an error, because the retry
  // banner stands then. Sounds are listed from the room and not from the chosen tiles, so a person
  // whose tile the layout leaves out is still heard.
  return (
    <section className="roomView" aria-label="Конференция">
      <header>
        <p>
          {countOf(participants.length - roomCount, PEOPLE)} · {countOf(roomCount, ROOMS)}
        </p>
        <Button icon={ScreenGlyph} disabled={!connected} onClick={() => void meeting.shareScreen(!isSharing)}>
          {isSharing ? "Остановить показ" : "Показать экран"}
        </Button>
        <Button variant="quiet" icon={ExpandGlyph} onClick={() => void desktopSetWindowFullscreen(true)}>
          На весь экран
        </Button>
      </header>
      <div className="roomNotices">
        {error && (
          <RetryBanner retryLabel="Повторить подключение" onRetry={onReconnect}>
            {error}
          </RetryBanner>
        )}
        {publisher.camera.failure && <Banner variant="warning">{describeRoomError(publisher.camera.failure)}</Banner>}
        {publisher.microphone.failure && (
          <Banner variant="warning">Микрофон недоступен. Проверьте подключение и разрешения системы.</Banner>
        )}
        {!connected && !error && <Banner>Восстанавливаем соединение с конференцией…</Banner>}
      </div>
      <div className="roomGallery">
        {tiles.map((tile) => (
          <Tile
            key={tile.id}
            tile={tile}
            isPinned={tile.id === pinnedId}
            onPin={() => setPinnedId(tile.id === pinnedId ? "" : tile.id)}
          />
        ))}
      </div>
      <div className="roomSounds">
        {listSounds(room).map((track) => (
          <RoomAudioOutput key={trackAttachmentKey(track)} track={track} volume={volume} speakerId={speakerId} />
        ))}
      </div>
    </section>
  );
}

/**
 * Without a track the tile keeps its avatar and says that the camera is off. The video is muted
 * because voices are played by RoomAudioOutput; with sound here too, they could be heard twice.
 */
function Tile({ tile, isPinned, onPin }: { tile: RoomTile; isPinned: boolean; onPin: () => void }) {
  const { name, owner, track, isRoom, isScreen, isSpeaking } = tile;
  // Points at the whole tile and not at the video, so the name and the buttons remain in full
  // screen. A refused request for full screen is ignored.
  const ref = useRef<HTMLDivElement>(null);
  // Called even without a track, since hooks must run in the same order at every drawing.
  const videoRef = useTrackVideoElement(track);
  // Avatar and tone share this kind and the owner, so tiles with the same owner and kind get the
  // same colour whatever name they show.
  const kind = isRoom ? "group" : "dm";
  return (
    <div
      ref={ref}
      className={classNames(
        "callTile",
        !track && "callTile-quiet",
        isScreen && "roomTile-screen",
        isSpeaking && "speakingParticipantTile",
      )}
      data-tone={avatarTone(owner, kind)}
    >
      <Avatar kind={kind} title={owner} />
      {track ? <video ref={videoRef} autoPlay muted playsInline /> : <p>Камера выключена или недоступна</p>}
      <span className="callName">
        <span>
          {isRoom && "▣ "}
          {name}
        </span>
      </span>
      <span className="tileActions">
        <button type="button" aria-pressed={isPinned} aria-label={`Закрепить ${name}`} onClick={onPin}>
          Закрепить
        </button>
        <button
          type="button"
          aria-label={`Развернуть ${name}`}
          onClick={() => void ref.current?.requestFullscreen().catch(() => undefined)}
        >
          Развернуть
        </button>
      </span>
    </div>
  );
}
