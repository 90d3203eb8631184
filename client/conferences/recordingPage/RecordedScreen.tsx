import { useEffect, useMemo, useState, type SyntheticEvent } from "react";
import { ScreenAnnotationSession } from "../../calls/drawing/screen/ScreenAnnotationSession.ts";
import { SHEET_SIZE, type Size } from "../../calls/drawing/markRules.ts";
import { useSessionValue } from "../../calls/drawing/useSessionValue.ts";
import { useTrackVideoElement } from "../../calls/screens/panel/tiles/videoBinding.ts";
import { RecordingDrawingOverlay } from "./RecordingDrawingOverlay.tsx";
import type { RecordingParticipant } from "./recordingParticipant.ts";
import type { RecordingRoom } from "./RecordingRoom.ts";

const EXPIRY_CHECK_MS = 400;

/** A shared screen with the marks that everybody sees on it. Mount it anew for another screen. */
export function RecordedScreen({ room, presenter }: { room: RecordingRoom; presenter: RecordingParticipant }) {
  const { identity, name, screenSource, screenTrack } = presenter;
  const [frame, setFrame] = useState<Size>(SHEET_SIZE);
  const videoRef = useTrackVideoElement(screenTrack);
  const session = useMemo(
    () =>
      new ScreenAnnotationSession({
        source: screenSource,
        self: "recorder",
        presenter: identity,
        passive: true,
        send: async () => undefined,
      }),
    [identity, screenSource],
  );
  const { marks, preview, pointer } = useSessionValue(session, ({ state }) => state);

  useEffect(() => {
    const stopHearing = room.hearAnnotations((sender, message) => session.receive(sender, message));
    const timer = setInterval(() => session.expirePointer(), EXPIRY_CHECK_MS);
    return () => {
      stopHearing();
      clearInterval(timer);
    };
  }, [room, session]);

  function measure({ currentTarget: { videoWidth, videoHeight } }: SyntheticEvent<HTMLVideoElement>) {
    if (videoWidth > 0) setFrame({ width: videoWidth, height: videoHeight });
  }

  return (
    <div className="recordedScreen">
      <video ref={videoRef} muted autoPlay playsInline onLoadedMetadata={measure} onResize={measure} />
      <RecordingDrawingOverlay
        label="Пометки на экране"
        marks={marks}
        preview={preview}
        pointer={pointer}
        frame={frame}
      />
      <span className="callShare">{name} показывает экран</span>
    </div>
  );
}
