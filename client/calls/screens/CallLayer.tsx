import { useEffect, useLayoutEffect, useState } from "react";
import { composerField } from "../../conversations/drafts/composerState.ts";
import { FailureBoundary, PageFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyCode, lazyView } from "../../frame/layout/lazyView.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { Call } from "../../records/call.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { calls, callSigns } from "../state/callState.ts";
import { conferences } from "../state/conferences/conferenceState.ts";
import { useShownSessionId } from "../state/shownSession.ts";
import "./CallLayer.css";

const PAUSE_MS = 1500;
const CHOSEN_CHAT = ".chatRow[aria-current]";
const FULL = "activeRoomSurface activeRoomSurfaceFull";

const { View: CallPanelHost } = lazyCode(
  async () => (await import("./layer/CallPanelHost.tsx")).CallPanelHost,
  <div className={FULL} aria-busy />,
);
const Invitations = lazyView(async () => (await import("./layer/Invitations.tsx")).Invitations);
const ConferenceLeaveDialog = lazyView(
  async () => (await import("./layer/ConferenceLeaveDialog.tsx")).ConferenceLeaveDialog,
);

/** Mounted once, beside the pages, so that a call or conference outlives every change of them. */
export function CallLayer() {
  const sessionId = useShownSessionId();
  const isWanted = useSlice(callSigns, (signs) => (signs.incomingCall ?? signs.ringingConference) !== null);
  const isLeaving = useSlice(conferences, (state) => state.conferenceEndChoice !== "");
  return (
    <>
      {sessionId && <ShownSession key={sessionId} sessionId={sessionId} />}
      {isWanted && <Invitations />}
      {isLeaving && <ConferenceLeaveDialog />}
    </>
  );
}

function ShownSession({ sessionId }: { sessionId: string }) {
  const app = useApp();
  // Nobody may stay on the air because the question could not be loaded.
  useEffect(() => void ConferenceLeaveDialog.preload(), []);
  const isRinging = (call?: Call) => call !== undefined && call.current_device_state !== "joined";
  const [wasRinging] = useState(() => isRinging(app.slice(calls).get().callsById[sessionId]));
  // Not of the signs: those follow a moment later, and a letter is typed by then.
  const isSurprise = useSlice(
    calls,
    ({ callsById: { [sessionId]: call }, callMinimized }) => !callMinimized && (!wasRinging || isRinging(call)),
  );
  const [covered] = useState(() => document.activeElement);
  useLayoutEffect(
    () => (isSurprise ? typeOn(app, covered, wasRinging ? Infinity : PAUSE_MS) : undefined),
    [app, isSurprise, covered, wasRinging],
  );
  const leave = () => {
    const isCall = app.slice(calls).get().activeCallId === sessionId;
    void (isCall ? app.do.calls.leaveCall(sessionId) : app.do.conferences.leaveConference(sessionId));
  };
  const failure = (retry: () => void) => (
    <div className={FULL}>
      <PageFailure onRetry={retry}>
        <Button variant="quiet" onClick={leave}>
          Завершить звонок
        </Button>
      </PageFailure>
    </div>
  );
  return (
    <FailureBoundary failure={failure}>
      <CallPanelHost sessionId={sessionId} />
    </FailureBoundary>
  );
}

/**
 * Whoever looks at the keys sees the call only some words later: these belong to the sentence that it covers. One's own
 * call may come late, too, but whoever has paused for so long is talking.
 */
function typeOn(app: AppRuntime, covered: Element | null, pauseMs: number): () => void {
  let lastAt = performance.now();
  // The row of a chat chosen beside the call keeps the focus that its field cannot take yet.
  const place = () =>
    document.activeElement?.matches(CHOSEN_CHAT) ? document.querySelector(".composerRichInput") : covered;
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey, timeStamp } = event;
    if (timeStamp - lastAt > pauseMs) return;
    lastAt = timeStamp;
    const isTaken = !document.activeElement?.matches(`body, [inert] *, .activeRoomSurface, ${CHOSEN_CHAT}`);
    if (isTaken || key.length > 1 || ctrlKey || metaKey || altKey || !insertInto(app, place(), key)) return;
    event.preventDefault();
  };
  addEventListener("keydown", onKey);
  return () => {
    // Only then is the page open to the focus again.
    requestAnimationFrame(() => {
      removeEventListener("keydown", onKey);
      const left = place();
      // An answered call goes on covering it.
      if (!document.activeElement?.matches(`body, ${CHOSEN_CHAT}`) || left?.closest("[inert]")) return;
      if (isTextField(left)) left.focus();
      else if (left?.matches(".composerRichInput")) app.resource(composerField).current?.focus();
    });
  };
}

function insertInto(app: AppRuntime, covered: Element | null, text: string): boolean {
  if (isTextField(covered)) {
    const { type, value, selectionStart: start, selectionEnd: end } = covered;
    // A field for numbers tells of no caret, and lets only a person write into it.
    const isDigit = type === "number" && /\d/.test(text);
    if (covered.readOnly || (start === null && !isDigit)) return false;
    if (isDigit) covered.setAttribute("type", "text");
    covered.setRangeText(text, start ?? value.length, end ?? value.length, "end");
    if (isDigit) covered.setAttribute("type", type);
    return covered.dispatchEvent(new InputEvent("input", { bubbles: true }));
  }
  const field = covered?.matches(".composerRichInput") && app.resource(composerField).current;
  if (field) field.insertText(text);
  return Boolean(field);
}

function isTextField(element: Element | null): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}
