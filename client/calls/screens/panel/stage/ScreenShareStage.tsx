import { type CSSProperties, type SyntheticEvent, useState } from "react";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { participantLabel } from "../tiles/tileFacts.ts";
import { useAttachedVideoTrack } from "../tiles/videoBinding.ts";

/** The shared picture, as large as it can be without being cropped. */
export function ScreenShareStage() {
  const { room, fullscreen } = useCallPanel();
  const videoRef = useAttachedVideoTrack(room.screenShareTrack);
  const [ratio, setRatio] = useState(16 / 9);
  const sharer =
    room.isScreenSharing || !room.screenShareParticipant ? "Вы" : participantLabel(room.screenShareParticipant);

  function followShape({ currentTarget: { videoWidth, videoHeight } }: SyntheticEvent<HTMLVideoElement>) {
    if (videoHeight > 0) setRatio(videoWidth / videoHeight);
  }

  return (
    <div className="shareStage" onDoubleClick={fullscreen.toggleScreenShareFullscreen}>
      <figure className="shareFrame" style={{ "--share-ratio": ratio } as CSSProperties}>
        <video ref={videoRef} autoPlay muted playsInline onResize={followShape} />
        <figcaption className="callName">
          <span>{sharer}</span>
        </figcaption>
      </figure>
    </div>
  );
}
