import { useId } from "react";
import { useClock } from "../../core/dates/useClock.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { HangupGlyph, PhoneGlyph } from "../../look/icons/glyphs.ts";
import type { RosterParticipant } from "../../records/conferenceSession.ts";
import { ringAction } from "./rosterRules.ts";

interface RingButtonProps {
  person: RosterParticipant;
  busyUserId: string;
  onRing: () => void;
  onStop: () => void;
}

/** Calls somebody into the meeting, or stops the call. */
export function RingButton({ person, busyUserId, onRing, onStop }: RingButtonProps) {
  const { label, stops, isAllowed, waitsUntil, note } = ringAction(person);
  const countdownId = useId();
  return (
    <>
      {waitsUntil !== undefined && <Countdown id={countdownId} until={waitsUntil} />}
      <IconButton
        className={stops ? "ringButton ringButton-stop" : "ringButton"}
        icon={stops ? HangupGlyph : PhoneGlyph}
        label={label}
        title={note ? `${label}. ${note}` : label}
        aria-description={note || undefined}
        aria-describedby={waitsUntil === undefined ? undefined : countdownId}
        busy={busyUserId === person.user_id}
        disabled={!isAllowed || busyUserId !== ""}
        onClick={stops ? onStop : onRing}
      />
    </>
  );
}

function Countdown({ id, until }: { id: string; until: number }) {
  const now = useClock(1000);
  return <span id={id}>{Math.max(0, Math.ceil((until - now) / 1000))} с</span>;
}
