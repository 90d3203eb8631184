import { type CSSProperties, type SyntheticEvent, useState } from "react";
import type { Size } from "../../../drawing/markRules.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { RemoteControlSurface } from "../RemoteControlParts.tsx";
import { participantLabel, stoppedShareNote } from "../tiles/tileFacts.ts";
import { useTrackVideoElement } from "../tiles/videoBinding.ts";
import { AnnotatedSurface } from "./AnnotatedSurface.tsx";

const UNKNOWN_SIZE: Size = { width: 0, height: 0 };

/** The shared picture, as large as it can be without being cropped. */
export function ScreenShareStage() {
  const { room, drawing, remoteControl, fullscreen, presentation } = useCallPanel();
  const videoRef = useTrackVideoElement(room.screenShareTrack);
  const [size, setSize] = useState(UNKNOWN_SIZE);
  const ratio = size.height > 0 ? size.width / size.height : 16 / 9;
  const sharer =
    room.isScreenSharing || !room.screenShareParticipant ? "Вы" : participantLabel(room.screenShareParticipant);
  const stoppedNote = stoppedShareNote(room);

  function followShape({ currentTarget: { videoWidth, videoHeight } }: SyntheticEvent<HTMLVideoElement>) {
    if (videoHeight > 0) setSize({ width: videoWidth, height: videoHeight });
  }

  return (
    <div className="shareStage" onDoubleClick={fullscreen.toggleScreenShareFullscreen}>
      <figure className="shareFrame" style={{ "--share-ratio": ratio } as CSSProperties}>
        <video ref={videoRef} autoPlay muted playsInline onResize={followShape} />
        {stoppedNote && <span className="sharePaused">{stoppedNote}</span>}
        <figcaption className="callName">
          <span>{sharer}</span>
        </figcaption>
        {presentation === "full" && remoteControl.isSteering && <RemoteControlSurface frame={size} />}
        {presentation === "full" && !remoteControl.isSteering && drawing.annotations && (
          <AnnotatedSurface session={drawing.annotations} frame={size} />
        )}
      </figure>
    </div>
  );
}
