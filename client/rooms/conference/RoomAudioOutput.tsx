/*
 * Plays one remote track through its own audio element, and offers a button when the browser
 * refuses. One effect ties the track to the element and releases it, the other sets volume and
 * loudspeaker. Both report a refusal through one flag, which is cleared as soon as sound plays.
 */
import type { RemoteAudioTrack } from "livekit-client";
import { useEffect, useRef, useState } from "react";
import { clamp } from "../../../shared/untrusted.ts";
import { detachAudio } from "../../calls/engine/participants/audioTracks.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SpeakerGlyph } from "../../look/icons/glyphs.ts";

interface RoomAudioOutputProps {
  track: RemoteAudioTrack;
  volume: number;
  /** Empty means the system's loudspeaker. */
  speakerId: string;
}

/** One voice, on the room's loudspeaker. */
export function RoomAudioOutput({ track, volume, speakerId }: RoomAudioOutputProps) {
  const ref = useRef<HTMLAudioElement>(null);
  const [isRefused, setRefused] = useState(false);

  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    track.attach(element);
    // Browsers may reject sound that no gesture has started. Pressing the button is such a
    // gesture, so it tries again.
    element.play().catch(() => setRefused(true));
    return () => detachAudio(track, element);
  }, [track]);

  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    // The element throws on a volume outside 0 to 1, so 1.4 becomes 1, and a value that is no
    // number plays at full.
    element.volume = Number.isFinite(volume) ? clamp(volume, 0, 1) : 1;
    if (speakerId && "setSinkId" in element) element.setSinkId(speakerId).catch(() => setRefused(true));
  }, [track, volume, speakerId]);

  return (
    <>
      <audio ref={ref} autoPlay onPlaying={() => setRefused(false)} />
      {isRefused && (
        <Button
          icon={SpeakerGlyph}
          onClick={() =>
            void ref.current?.play().then(
              () => setRefused(false),
              () => {},
            )
          }
        >
          Включить звук на ПК
        </Button>
      )}
    </>
  );
}
