import { calls } from "../../calls/state/callState.ts";
import { conferences } from "../../calls/state/conferences/conferenceState.ts";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { viewerOf } from "../../conversations/display/viewer.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { loginSignal } from "../../session/login.ts";
import { closeVoiceNote, type OpenVoiceNote, voiceNotes } from "./voiceNotes.ts";
import { startVoiceRecorder, type VoiceRecorder } from "./voiceRecorder.ts";

export interface Recording {
  readonly started: Promise<VoiceRecorder>;
  /** Null until the microphone is there. */
  recorder: VoiceRecorder | null;
}

const recordings = new WeakMap<OpenVoiceNote, Recording>();

export function findRecording(note: OpenVoiceNote): Recording | undefined {
  return recordings.get(note);
}

/**
 * Opens the microphone for a new voice note. Only another chat, a call or the end of the session closes it, and what
 * was said until then waits in its chat.
 */
export function startRecording(app: AppRuntime, note: OpenVoiceNote): Recording {
  const stop = new AbortController();
  const end = loginSignal(app);
  const started = startVoiceRecorder(AbortSignal.any([stop.signal, end]));
  const recording: Recording = { started, recorder: null };
  recordings.set(note, recording);
  app.slice(voiceNotes).set({ liveNote: note });
  started.then(
    (recorder) => (recording.recorder = recorder),
    // Whoever shows the recording tells of it.
    () => {},
  );

  const talkBefore = currentTalk(app);
  const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
  addEventListener("beforeunload", askFirst);

  function follow() {
    const isKept = app.slice(voiceNotes).get().notes.includes(note);
    if (!isKept) {
      for (const unsubscribe of watching) unsubscribe();
      removeEventListener("beforeunload", askFirst);
    }
    const isElsewhere = app.slice(openConversation).get().activeConversationId !== note.conversationId;
    const talk = currentTalk(app);
    const isOver = !isKept || isElsewhere || end.aborted || (talk !== "" && talk !== talkBefore);
    if (stop.signal.aborted || !isOver) return;
    stop.abort();
    app.slice(voiceNotes).set(({ liveNote }) => ({ liveNote: liveNote === note ? null : liveNote }));
    if (isKept) void keepWhatWasSaid(app, note, started);
  }
  const watching = [voiceNotes, openConversation, calls, conferences].map((key) =>
    app.slice<object>(key).store.subscribe(follow),
  );
  end.addEventListener("abort", follow);
  return recording;
}

/** The call or conference that hears this device. One that only rings does not. */
function currentTalk(app: AppRuntime): string {
  const { activeCallId, callsById } = app.slice(calls).get();
  const isInCall = callsById[activeCallId]?.current_device_state === "joined";
  return isInCall ? activeCallId : app.slice(conferences).get().activeConferenceId;
}

async function keepWhatWasSaid(app: AppRuntime, note: OpenVoiceNote, started: Promise<VoiceRecorder>) {
  const { conversationId } = note;
  const recorder = await started.catch(() => null);
  if (!recorder?.elapsedMs()) return closeVoiceNote(app, conversationId);
  const chat = findConversation(app, conversationId);
  if (!chat || app.slice(openConversation).get().activeConversationId === conversationId) return;
  const title = conversationTitle(chat, viewerOf(app));
  app.do.status.setNotice(`Запись остановлена. Голосовое ждёт отправки в чате «${title}».`);
}
