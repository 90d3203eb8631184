import { type Room, RoomEvent } from "livekit-client";
import { newClientRequestId } from "../../../core/requests/clientRequestId.ts";
import { every } from "../../engine/room/Reaction.ts";
import { isRoomConnected } from "../../engine/room/roomState.ts";
import { RoomRun } from "../../engine/room/RoomRun.ts";
import { isDrawingId } from "../markRules.ts";
import { type HeardMessage, hearAnnotations, readAnnotation, sendAnnotation } from "./annotationMessages.ts";

interface Untouched {
  /** Names the empty set. Its first mark belongs to the same set. */
  epoch: string;
  /** Of the last "hello", whose answer may be what woke us. */
  request: string;
  /** What woke us, and what followed until somebody else took over. */
  heard: [sender: string, message: unknown][];
  run: RoomRun;
}

const HELLO_MS = 4000;
const MAX_HEARD = 100;

const untouchedScreens = new WeakMap<Room, Untouched>();

/**
 * Speaks for a shared screen on which nobody has drawn, so that a call without drawing needs no drawing code. The
 * presenter says that there are no marks; everybody else asks once, since they may have come late.
 */
export function watchUntouchedScreen(room: Room, presenter: string, source: string, onDrawing: () => void) {
  const run = new RoomRun(room);
  const epoch = newClientRequestId();
  const heard: Untouched["heard"] = [];
  const untouched: Untouched = { epoch, request: "", heard, run };
  untouchedScreens.set(room, untouched);
  const isPresenter = room.localParticipant.identity === presenter;
  let isAnswered = isPresenter;

  /** Whether the message changes nothing about the empty screen. */
  function settles(sender: string, { type, request, marks }: HeardMessage): boolean {
    if (isPresenter && type === "hello") {
      if (!isDrawingId(request)) return true;
      const empty = { type, epoch, revision: 0, request, allow: true, total: 1, index: 0, marks: [] };
      sendAnnotation(room, source, { ...empty, type: "snapshot" }, { to: sender }).catch(() => {});
      return true;
    }
    if (isPresenter) return false;
    if (sender === presenter) isAnswered = true;
    return type !== "pointer" && type !== "preview" && !(type === "snapshot" && Array.isArray(marks) && marks.length);
  }

  hearAnnotations(run, (sender, received) => {
    const message = readAnnotation(source, received);
    if (!message || settles(sender, message)) return;
    if (heard.length < MAX_HEARD) heard.push([sender, received]);
    onDrawing();
  });

  function ask() {
    if (isAnswered || !isRoomConnected(room)) return;
    untouched.request = newClientRequestId();
    const hello = { type: "hello", request: untouched.request, revision: -1, epoch: "" } as const;
    sendAnnotation(room, source, hello, { to: presenter }).catch(() => {});
  }
  run.on(RoomEvent.Reconnected, () => {
    isAnswered = isPresenter;
    ask();
  });
  every(HELLO_MS, run.signal, ask);
  ask();
  return () => run.end();
}

/** Ends the watch in favour of a session, which goes on from what was said and heard. */
export function takeOverScreen(room: Room): Pick<Untouched, "heard"> & Partial<Untouched> {
  const untouched = untouchedScreens.get(room);
  untouchedScreens.delete(room);
  untouched?.run.end();
  return untouched ?? { heard: [] };
}
