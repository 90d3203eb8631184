/*
 * Gives all views of one shared screen a common annotation session and ties it to the room's
 * events and timers while at least one view is there. The first view creates the session from what
 * the untouched-screen watch has said and heard, and later views only raise a count. When the last
 * one is released, the listening stops at once, but the entry stays in a module-wide set until a
 * timer disposes of it. A view that comes back before then finds the same session with its marks.
 */
import { type Room, RoomEvent } from "livekit-client";
import { every } from "../../engine/room/Reaction.ts";
import { isRoomConnected } from "../../engine/room/roomState.ts";
import { RoomRun } from "../../engine/room/RoomRun.ts";
import { hearAnnotations, sendAnnotation } from "./annotationMessages.ts";
import { ScreenAnnotationSession } from "./ScreenAnnotationSession.ts";
import { takeOverScreen } from "./untouchedScreen.ts";

export interface SharedScreen {
  room: Room;
  callId: string;
  presenter: string;
  /** The id of the publication. */
  source: string;
  /** The same object for as long as the call panel lives: whoever shares their screen again finds their marks. */
  continuity: object;
}

/**
 * `room` and `run` are replaced on each binding, while `source` stays that of the creation.
 * Comparisons therefore take the source from the session.
 */
interface AnnotationSessionEntry extends SharedScreen {
  session: ScreenAnnotationSession;
  views: number;
  run: RoomRun;
  /**
   * Set when `views` falls to zero, and cleared by the next view.
   */
  releaseTimer?: ReturnType<typeof setTimeout>;
}

const RELEASE_MS = 300_000;
/**
 * How often an old pointer is looked for, not how long one stays.
 */
const EXPIRY_MS = 400;
const HELLO_MS = 4000;

const held = new Set<AnnotationSessionEntry>();

/** All views of one screen share its session, which waits a while for the next when the last of them has gone. */
export function acquireAnnotationSession(screen: SharedScreen): { session: ScreenAnnotationSession; release(): void } {
  const annotations = held.values().find((candidate) => isSameScreen(candidate, screen)) ?? createAnnotations(screen);
  // Otherwise a timer from the last release would dispose of the session under its new view.
  clearTimeout(annotations.releaseTimer);
  annotations.session.republish(screen.source);
  annotations.views++;
  // A first view finds the run ended or not yet wired. A further view needs a new binding only if
  // it brings another room object.
  if (annotations.views === 1 || annotations.room !== screen.room) bind(annotations, screen.room);
  return {
    session: annotations.session,
    // To be called once for each acquisition, as every call takes one view off the count: with two
    // views the first call returns early and the second stops the listening.
    release() {
      if (--annotations.views > 0) return;
      annotations.run.end();
      annotations.session.disconnected();
      annotations.releaseTimer = setTimeout(() => {
        annotations.session.dispose();
        held.delete(annotations);
      }, RELEASE_MS);
    },
  };
}

/**
 * A viewer needs the same publication. The presenter may also come with a new one, say "TR_2"
 * after "TR_1", if `continuity` is the very same object.
 */
function isSameScreen({ session, callId, continuity }: AnnotationSessionEntry, screen: SharedScreen): boolean {
  const { self, presenter, owner, source } = session;
  const isSameView =
    callId === screen.callId && presenter === screen.presenter && self === screen.room.localParticipant.identity;
  return isSameView && (source === screen.source || (owner && continuity === screen.continuity));
}

function createAnnotations(screen: SharedScreen): AnnotationSessionEntry {
  // Ends the watch first, so that it does not answer alongside the session. Without a watch,
  // `epoch` and `request` are undefined and `heard` is empty.
  const { epoch, request, heard } = takeOverScreen(screen.room);
  const annotations: AnnotationSessionEntry = {
    ...screen,
    views: 0,
    run: new RoomRun(screen.room),
    session: new ScreenAnnotationSession({
      source: screen.source,
      self: screen.room.localParticipant.identity,
      presenter: screen.presenter,
      epoch,
      request,
      async send(source, message, options) {
        // Reads the room from the entry at the time of sending, so a session bound to a new room
        // does not go on writing to the old one.
        if (!isRoomConnected(annotations.room)) throw new Error("The room is disconnected.");
        await sendAnnotation(annotations.room, source, message, options);
      },
    }),
  };
  held.add(annotations);
  // In the order they were heard, and before any live message, since `bind` comes later.
  for (const [sender, message] of heard) annotations.session.receive(sender, message);
  return annotations;
}

/** Once for all views: were each to say hello, none would recognise the answer to its own. */
function bind(annotations: AnnotationSessionEntry, room: Room): void {
  const { session } = annotations;
  annotations.run.end();
  const run = new RoomRun(room);
  Object.assign(annotations, { room, run });

  /** A recorder never asks. */
  const tellRecorder = () => room.isRecording && session.broadcast();
  // Listens before `connected` is called below, so that no answer can come too early to be heard.
  hearAnnotations(run, (sender, message) => session.receive(sender, message));
  run.on(RoomEvent.Reconnected, () => session.connected());
  for (const lost of [RoomEvent.Reconnecting, RoomEvent.SignalReconnecting, RoomEvent.Disconnected] as const)
    run.on(lost, () => session.disconnected());
  run.on(RoomEvent.RecordingStatusChanged, tellRecorder);
  every(EXPIRY_MS, run.signal, () => session.expirePointer());
  every(HELLO_MS, run.signal, () => {
    if (!isRoomConnected(room)) return;
    session.sync();
    tellRecorder();
  });
  // A room that is connected already will not announce it again, so the session is told its
  // present state here.
  if (isRoomConnected(room)) session.connected();
  else session.disconnected();
  tellRecorder();
}
