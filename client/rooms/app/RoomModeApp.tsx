/*
 * Draws the page from the store of one RoomComputer, where each new snapshot decides the status,
 * the warnings and the body. The conference is mounted only while the snapshot is accepted, its
 * participant is admitted and nobody is leaving, so losing one of these unmounts it. A pause is
 * confirmed to the host from an effect, which relies on that unmounting having come first. What
 * people press goes back through the same computer, and the page changes when its store does.
 */
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import {
  isRoomParticipantAdmitted,
  type RoomEquipment,
  roomParticipantKey,
  type RoomParticipantState,
} from "../../../shared/rooms/roomRecords.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SlidersGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { RoomConferenceView } from "../conference/RoomConferenceView.tsx";
import { RoomEquipmentSetup } from "../equipment/RoomEquipmentSetup.tsx";
import { RoomComputer } from "./RoomComputer.ts";
import { RoomConferenceControls } from "./RoomConferenceControls.tsx";
import { RoomPage } from "./RoomPage.tsx";
import { RegistrationForm, RevokedNotice, StorageNotice } from "./RoomRegistration.tsx";
import { TabletPairing } from "./TabletPairing.tsx";

/**
 * A state without an entry falls back to the general words about waiting for an invitation in
 * statusText.
 */
const WAITING_TEXTS: { [State in RoomParticipantState]?: string } = {
  invited: "Ожидает подтверждения в комнате",
  requested: "Ожидает разрешения менеджера",
};

/** The whole page of a computer that serves as a meeting room. */
export function RoomModeApp() {
  // Given as a function so that one computer is made per mount. A plain value would construct
  // another at every drawing and throw it away.
  const [computer] = useState(() => new RoomComputer());
  const { snapshot, error, isLeaving } = useStore(computer.store);
  const [equipmentOpen, setEquipmentOpen] = useState(false);
  useEffect(() => computer.follow(), [computer]);

  const { recovering = false, captureEpoch = 0 } = snapshot ?? {};
  // By then the meeting has gone from the page, and its clean-up has stopped every track.
  useEffect(() => {
    // React runs the clean-ups of a commit before its new effects, so a snapshot that ends the
    // meeting and starts the pause is confirmed after the capture has ended. The epoch is a
    // dependency: if recovering stays true while it goes from 8 to 9, the pause is confirmed again
    // with 9.
    if (recovering) computer.confirmPause(captureEpoch);
  }, [computer, recovering, captureEpoch]);

  // Comparing with true also covers the time before the first snapshot, when accepted is
  // undefined.
  const inConference = snapshot?.accepted === true && isRoomParticipantAdmitted(snapshot.participant) && !isLeaving;
  const isReady = isRegistered(snapshot);
  // TypeScript narrows snapshot to a non-null value through isReady, which works only while both
  // are constants.
  const trouble = isReady && linkTrouble(snapshot);
  // A tablet can accept a meeting while somebody works on the equipment, which must not come back during a pause.
  if (inConference && equipmentOpen) setEquipmentOpen(false);
  return (
    <RoomPage
      className={inConference ? "farScreen-wall roomScreen roomScreen-meeting" : "farScreen-wall roomScreen"}
      badge="Велмо · Переговорная"
      title={snapshot?.name || "Настройка переговорной"}
      status={<p role="status">{statusText(snapshot, inConference)}</p>}
      corner={
        isReady &&
        !inConference && (
          <Button
            variant="quiet"
            icon={SlidersGlyph}
            aria-expanded={equipmentOpen}
            onClick={() => setEquipmentOpen(!equipmentOpen)}
          >
            Оборудование
          </Button>
        )
      }
    >
      <div className="roomNotices">
        {error && <Banner variant="danger">{error}</Banner>}
        {trouble && <Banner variant="warning">{trouble}</Banner>}
      </div>
      {snapshot ? (
        <RoomBody
          computer={computer}
          snapshot={snapshot}
          inConference={inConference}
          onCloseEquipment={equipmentOpen ? () => setEquipmentOpen(false) : undefined}
        />
      ) : (
        <section className="roomEnroll">
          <p role="status">Открываем профиль комнаты…</p>
        </section>
      )}
    </RoomPage>
  );
}

interface RoomBodyProps {
  computer: RoomComputer;
  snapshot: RoomSnapshot;
  inConference: boolean;
  /** While the equipment is open. */
  onCloseEquipment?: () => void;
}

/**
 * The order of the returns matters. Unreadable storage comes first, since the other fields say
 * little then; registration follows, and the equipment comes last and gives way to a meeting. Each
 * of these returns also unmounts the conference and the controls below.
 */
function RoomBody({ computer, snapshot, inConference, onCloseEquipment }: RoomBodyProps) {
  const busy = useStore(computer.store, (state) => state.busy);
  const { accepted, recovering = false, localStopPending = false, online } = snapshot;
  if (snapshot.storageError) return <StorageNotice computer={computer} code={snapshot.storageError} />;
  if (!snapshot.enrolled) return <RegistrationForm computer={computer} snapshot={snapshot} />;
  if (snapshot.enrollmentState === "revoked") return <RevokedNotice computer={computer} />;
  if (onCloseEquipment && !inConference) return <RoomEquipmentSetup snapshot={snapshot} onClose={onCloseEquipment} />;
  // The view is keyed by participation, so a new one begins with a fresh meeting instead of the
  // connection and pin of the last. The controls have no key and stay mounted when a meeting
  // begins or ends.
  return (
    <>
      {inConference && <RoomConferenceView key={roomParticipantKey(snapshot.participant)} snapshot={snapshot} />}
      <RoomConferenceControls
        state={{ ...snapshot, equipment: equipmentOf(snapshot) }}
        stopsLocally={accepted || recovering}
        busy={busy || !online || recovering || localStopPending}
        isPaused={recovering}
        onAction={(action, input) => void computer.act(action, input)}
      />
      {/* Folded again when a meeting begins, so that it covers nobody there. */}
      <TabletPairing key={String(inConference)} computer={computer} />
    </>
  );
}

/**
 * These are the same three conditions that let RoomBody past its notices, so a change here belongs
 * there too. Otherwise the equipment button could stand beside a registration form.
 */
function isRegistered(snapshot: RoomSnapshot | null): snapshot is RoomSnapshot {
  return snapshot?.enrolled === true && !snapshot.storageError && snapshot.enrollmentState !== "revoked";
}

/**
 * The first match wins, so a pause hides the waiting text. A participant in the state requested
 * gives «Ожидает разрешения менеджера · камера и микрофон выключены», and no participant at all
 * gives «Ожидает приглашения» before the same ending.
 */
function statusText(snapshot: RoomSnapshot | null, inConference: boolean): string {
  if (inConference) return "Камера и микрофон управляются из этой комнаты";
  if (!isRegistered(snapshot)) return "Регистрация отдельного ПК";
  if (snapshot.recovering) return "Связь прервалась · камера и микрофон выключены";
  const waiting = snapshot.participant && WAITING_TEXTS[snapshot.participant.state];
  return `${waiting ?? "Ожидает приглашения"} · камера и микрофон выключены`;
}

/**
 * A pause outranks a lost connection, as capture has already stopped by then. The empty text draws
 * no banner.
 */
function linkTrouble({ online, recovering }: RoomSnapshot): string {
  if (recovering) return "Захват приостановлен. Ждём восстановления разрешения для этой конференции.";
  return online ? "" : "Нет связи с сервером. Захват будет остановлен при истечении разрешения.";
}

/**
 * Puts the host's configuration into the shape the controls take. The device ids of the microphone
 * and the loudspeaker are not carried over.
 */
function equipmentOf({ config }: RoomSnapshot): RoomEquipment {
  const { sources, selectedCamera, volume, layout } = config;
  return { cameras: sources, selected_camera: selectedCamera, microphone: "", speaker: "", volume, layout };
}
