import { type ReactNode, useMemo } from "react";
import { classNames } from "../../../look/classNames.ts";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import { ArrowUpRightGlyph, MicrophoneGlyph, MicrophoneOffGlyph } from "../../../look/icons/glyphs.ts";
import { PhoneFillGlyph, VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import type { Call } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import { useApp, useSlice, useSliceShallow } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import { isIncomingCall } from "../../engine/room/joinRules.ts";
import { canRejoinCall } from "../../state/callEngagementRules.ts";
import { calls, callSigns } from "../../state/callState.ts";
import { callTitle, callTitleWithKind, conferenceTitle } from "../../state/callTexts.ts";
import { callView, selectActiveCall } from "../../state/callView.ts";
import { useConferenceAttendance } from "../../state/conferences/attendance.ts";
import { conferenceToCallRecord } from "../../state/conferences/conferenceCallRecord.ts";
import { conferences } from "../../state/conferenceState.ts";
import { returnToCall } from "../../state/minimizing.ts";
import { findEngagedCalls, ringsHere } from "../../state/ringingRules.ts";
import { CallSubtitle } from "../layer/CallSubtitle.tsx";
import "./SidebarCalls.css";

interface CallProps {
  call: Call;
  userId: string;
}

/** The way back to the call or conference in the panel, and to those that could be there. */
export function SidebarCalls() {
  const userId = currentUserId(useApp());
  const active = useSlice(calls, selectActiveCall);
  const conference = useSlice(conferences, ({ list, activeConferenceId }) =>
    list.find(({ id }) => id === activeConferenceId),
  );
  const engaged = useSliceShallow(calls, (state) => findEngagedCalls(state.callsById, userId));
  const leavingCallId = useSlice(callView, (view) => view.leavingCallId);
  const waiting = useSlice(callSigns, (signs) => signs.waitingCalls);
  const shownElsewhere = [active?.id, leavingCallId, ...waiting.map(({ id }) => id)];
  return (
    <>
      {active && <ActiveCall call={active} userId={userId} />}
      {conference && <ActiveConference conference={conference} />}
      {engaged
        .filter(({ id }) => !shownElsewhere.includes(id))
        .map((call) => (
          <LiveCallBanner key={call.id} call={call} userId={userId} />
        ))}
    </>
  );
}

function ActiveCall({ call, userId }: CallProps) {
  const joined = useSlice(callView, (view) => view.callControls.joined);
  const ringing = call.status === "ringing" ? "Идёт вызов" : undefined;
  const isVideoOn = call.participants.some(({ state, video_enabled }) => state === "joined" && video_enabled);
  return (
    <ActiveCallReturnBar
      icon={isVideoOn ? VideoCameraGlyph : PhoneFillGlyph}
      title={callTitle(call, userId)}
      subtitle={<CallSubtitle call={call} />}
      onAnotherDevice={!joined && canRejoinCall(call, userId)}
      action={isIncomingCall(call, userId) ? { always: "Входящий звонок" } : { inFull: ringing }}
    />
  );
}

function ActiveConference({ conference }: { conference: Conference }) {
  const attendance = useConferenceAttendance(conference);
  const call = useMemo(() => conferenceToCallRecord(conference), [conference]);
  return (
    <ActiveCallReturnBar
      icon={VideoCameraGlyph}
      title={conferenceTitle(conference)}
      subtitle={<CallSubtitle call={call} attendance={attendance} />}
    />
  );
}

interface ReturnBarProps {
  icon: Glyph;
  title: string;
  subtitle: ReactNode;
  onAnotherDevice?: boolean;
  /** What to say in place of the usual. */
  action?: { always?: string; inFull?: string };
}

function ActiveCallReturnBar({ icon: Icon, title, subtitle, onAnotherDevice = false, action = {} }: ReturnBarProps) {
  const app = useApp();
  const roomVisible = useSlice(calls, (state) => !state.callMinimized);
  const joined = useSlice(callView, (view) => view.callControls.joined);
  const muted = useSlice(callView, (view) => view.callControls.microphoneMuted);
  const here = action.always ?? (roomVisible ? (action.inFull ?? "Текущий звонок") : "Вернуться к звонку");
  const label = onAnotherDevice ? "Звонок на другом устройстве" : here;
  const Microphone = muted ? MicrophoneOffGlyph : MicrophoneGlyph;
  return (
    <div className="callStrip activeCallReturnBar activeCallReturnBarSidebar">
      <button
        type="button"
        aria-label={`${label} «${title}»`}
        aria-current={roomVisible || undefined}
        onClick={() => returnToCall(app)}
      />
      <span className="callStripMark">
        <Icon size={20} />
      </span>
      <span className="callStripText">
        <small>{label}</small>
        <strong>{title}</strong>
        <span>{subtitle}</span>
      </span>
      {roomVisible && !onAnotherDevice ? <i className="callStripDot" /> : <ArrowUpRightGlyph size="small" />}
      {joined && <Microphone size={16} label={muted ? "Микрофон выключен" : "Микрофон включён"} />}
    </div>
  );
}

function LiveCallBanner({ call, userId }: CallProps) {
  const app = useApp();
  // Whoever is added to a running call is rung as well.
  const incoming = ringsHere(call, userId) || (call.status === "ringing" && call.created_by !== userId);
  const elsewhere = canRejoinCall(call, userId);
  const running = elsewhere ? "Звонок на другом устройстве" : "Идёт звонок";
  return (
    <button
      type="button"
      className={classNames("callStrip", incoming && "callStrip-incoming")}
      onClick={() => void app.do.calls.openCall(call.id)}
    >
      <span className="callStripMark">
        <PhoneFillGlyph size={20} />
      </span>
      <span className="callStripText">
        <strong>{incoming ? "Входящий звонок" : call.status === "ringing" ? "Идёт вызов" : running}</strong>
        <span>{callTitleWithKind(call, userId)}</span>
      </span>
      <b>{incoming || elsewhere ? "Открыть" : "Вернуться"}</b>
    </button>
  );
}
