import { useEffect, useState, type CSSProperties } from "react";
import { useStore } from "zustand";
import type { DrawingMark } from "../../calls/drawing/markRules.ts";
import { computeGalleryGrid, GALLERY_GAP_PX } from "../../calls/engine/stage/galleryGridRules.ts";
import { useSpeakerOrdering } from "../../calls/engine/stage/useSpeakerOrdering.ts";
import { CallParticipantTile } from "../../calls/screens/panel/tiles/CallParticipantTile.tsx";
import { RemoteAudioSink } from "../../calls/screens/panel/tiles/RemoteAudioSink.tsx";
import { useElementSize } from "../../frame/layout/useElementSize.ts";
import { followSheet } from "./followSheet.ts";
import { RecordingDrawingOverlay } from "./RecordingDrawingOverlay.tsx";
import { RecordedScreen } from "./RecordedScreen.tsx";
import type { RecordingParticipant } from "./recordingParticipant.ts";
import { RecordingRoom } from "./RecordingRoom.ts";
import "./RecordingViewPage.css";

const GRID_TILES = 9;
const STRIP_TILES = 5;
const STAGE_MARGIN_PX = 48;
const WIDEST_STRIP_PX = 280;
const ROOM_PREFIX = "velmo-room:";
const NOBODY: ReadonlySet<string> = new Set();

/**
 * What the recorder of a conference films: a page of its own, in a browser without a user. The token in its address
 * opens the media room, and the server takes it for the drawing sheet; nobody else gets it.
 */
export function RecordingViewPage() {
  const [{ address, token }] = useState(readAddress);
  const [room] = useState(() => new RecordingRoom());
  const [sheet, setSheet] = useState<readonly DrawingMark[] | null>(null);
  const { participants, speaking, connected, status } = useStore(room.store);

  useEffect(() => {
    if (address && token) return room.join(address, token);
    room.store.setState({ status: "Не переданы параметры записи" });
    return undefined;
  }, [room, address, token]);

  useEffect(() => {
    if (!connected) return;
    const watching = new AbortController();
    void followSheet(token, watching.signal, setSheet);
    return () => watching.abort();
  }, [token, connected]);

  return (
    <main className="recordingView notranslate" translate="no">
      <Stage room={room} participants={participants} speaking={speaking} sheet={sheet} />
      {participants.map((participant) => (
        <RemoteAudioSink key={participant.identity} mediaState={participant} muted={false} />
      ))}
      {status && <p role="status">{status}</p>}
    </main>
  );
}

interface StageProps {
  room: RecordingRoom;
  participants: readonly RecordingParticipant[];
  speaking: readonly string[];
  sheet: readonly DrawingMark[] | null;
}

function Stage({ room, participants, speaking, sheet }: StageProps) {
  const [size, ref] = useElementSize();
  const presenter = participants.find(({ screenTrack }) => screenTrack);
  const isPresentation = presenter !== undefined || sheet !== null;
  const [width, height] = [size.width - STAGE_MARGIN_PX, size.height - STAGE_MARGIN_PX];
  const grid = computeGalleryGrid(width, height, participants.length, GRID_TILES);
  const places = isPresentation ? STRIP_TILES : grid.capacity;
  const { order } = useSpeakerOrdering({
    session: "recording",
    identities: participants.map(({ identity }) => identity),
    speaking,
    enabled: true,
    isSelective: participants.length > places,
    firstRow: places,
    visible: (all) => all.slice(0, places),
    protected: () => NOBODY,
  });
  const shown = order.slice(0, places).flatMap((id) => participants.find(({ identity }) => identity === id) ?? []);
  const count = Math.max(shown.length, 1);
  const stripTile = Math.min(WIDEST_STRIP_PX, width / 3, (height - GALLERY_GAP_PX * (count - 1)) / count);
  const tileSize = Math.max(isPresentation ? stripTile : grid.tileSize, 0);

  return (
    <div
      ref={ref}
      className="recordingStage"
      style={
        {
          "--tile": `${tileSize}px`,
          "--tile-gap": `${GALLERY_GAP_PX}px`,
          "--columns": isPresentation ? 1 : grid.columns,
        } as CSSProperties
      }
    >
      {isPresentation && (
        <div className="recordedPresentations">
          {presenter && <RecordedScreen key={presenter.screenSource} room={room} presenter={presenter} />}
          {sheet && (
            <div className="recordedScreen">
              <RecordingDrawingOverlay label="Лист конференции" marks={sheet} />
            </div>
          )}
        </div>
      )}
      <div className="recordingTiles">
        {shown.map((participant) => (
          <RecordingTile key={participant.identity} participant={participant} compact={isPresentation} />
        ))}
      </div>
    </div>
  );
}

function RecordingTile({ participant, compact }: { participant: RecordingParticipant; compact: boolean }) {
  const { identity, name, avatarUrl, cameraTrack, screenTrack, microphoneMuted, speaking } = participant;
  return (
    <CallParticipantTile
      identity={identity}
      label={name}
      personName={name}
      avatarUrl={avatarUrl}
      statusLine=""
      isSelf={false}
      isRoom={identity.startsWith(ROOM_PREFIX)}
      microphoneMuted={microphoneMuted}
      speaking={speaking}
      sharing={screenTrack !== null}
      hasVideo={cameraTrack !== null}
      cameraOn={cameraTrack !== null}
      videoTrack={cameraTrack}
      localVideoRef={() => undefined}
      ringing={false}
      conferenceCaption
      compact={compact}
      recorded
    />
  );
}

function readAddress(): { address: string; token: string } {
  const query = new URLSearchParams(location.search);
  const addresses = ["url", "liveKitUrl", "wsUrl"].map((name) => query.get(name)?.trim());
  return { address: addresses.find(Boolean) ?? "", token: query.get("token")?.trim() ?? "" };
}
