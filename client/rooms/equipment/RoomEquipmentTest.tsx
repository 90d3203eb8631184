import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { PublicRoomConfig } from "../../../shared/rooms/roomConfig.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SpeakerGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EquipmentTest } from "./EquipmentTest.ts";

interface RoomEquipmentTestProps {
  config: PublicRoomConfig;
  approvalId: string;
  onDone: () => void;
}

const TONE_SECONDS = 0.5;

export function RoomEquipmentTest({ config, approvalId, onDone }: RoomEquipmentTestProps) {
  const [test] = useState(() => new EquipmentTest());
  const secondsLeft = useStore(test.store, (state) => state.secondsLeft);
  const error = useStore(test.store, (state) => state.error);
  const [speakerError, setSpeakerError] = useState("");
  const isOver = secondsLeft === 0;
  useEffect(() => test.start(config, approvalId), [test, config, approvalId]);
  useEffect(() => {
    if (isOver) onDone();
  }, [isOver, onDone]);

  function checkSpeaker() {
    setSpeakerError("");
    playTestTone(config.speakerId).catch(() => setSpeakerError("Не удалось воспроизвести звук в выбранном динамике."));
  }

  return (
    <section ref={showWhole} className="equipmentTest">
      <h3>Проверка · осталось {secondsLeft} с</h3>
      {(speakerError || error) && <Banner variant="danger">{speakerError || error}</Banner>}
      <Picture test={test} />
      <MicrophoneLevel test={test} />
      <p>
        Хлопните в ладоши: индикатор звука и движение в видео должны совпадать. При необходимости измените задержку
        микрофона для RTSP-камеры и повторите проверку.
      </p>
      <div className="equipmentActions">
        <Button icon={SpeakerGlyph} onClick={checkSpeaker}>
          Проверить динамик
        </Button>
        <Button variant="quiet" onClick={onDone}>
          Завершить проверку
        </Button>
      </div>
    </section>
  );
}

/** It opens under a long form. */
function showWhole(section: HTMLElement | null): void {
  section?.scrollIntoView({ block: "nearest" });
}

function Picture({ test }: { test: EquipmentTest }) {
  const picture = useStore(test.store, (state) => state.picture);
  const ref = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    if (ref.current) ref.current.srcObject = picture;
  }, [picture]);
  return <video ref={ref} className="equipmentPicture" autoPlay muted playsInline />;
}

/** Changes with every frame, and draws nothing else anew. */
function MicrophoneLevel({ test }: { test: EquipmentTest }) {
  const level = useStore(test.store, (state) => state.level);
  return (
    <label className="equipmentLevel">
      Уровень микрофона
      <meter min={0} max={100} value={level} />
    </label>
  );
}

/** On the system's loudspeaker when none is named. */
async function playTestTone(speakerId: string): Promise<void> {
  const context: AudioContext & { setSinkId?(id: string): Promise<void> } = new AudioContext();
  try {
    if (speakerId) await context.setSinkId?.(speakerId);
    await context.resume();
    const tone = new OscillatorNode(context, { frequency: 660 });
    tone.connect(new GainNode(context, { gain: 0.08 })).connect(context.destination);
    tone.onended = () => void context.close();
    tone.start();
    tone.stop(context.currentTime + TONE_SECONDS);
  } catch (error) {
    void context.close();
    throw error;
  }
}
