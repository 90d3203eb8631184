import { calls } from "../../calls/state/callState.ts";
import { conferences } from "../../calls/state/conferences/conferenceState.ts";
import { whenLeaving } from "../../conversations/deferredWrite.ts";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { viewerOf } from "../../conversations/display/viewer.ts";
import { draftOf } from "../../conversations/drafts/composerDraft.ts";
import { draftRepository, draftStore } from "../../conversations/drafts/draftStore.ts";
import { loadAttachmentCode } from "../../conversations/drafts/IndexedDbDraftRepository.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import { countOf } from "../../look/plural.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentUserId, loginSignal } from "../../session/login.ts";
import { closeVoiceNote, type OpenVoiceNote, voiceNotes } from "./voiceNotes.ts";
import { startVoiceRecorder, type VoiceRecorder } from "./voiceRecorder.ts";

export interface Recording {
  readonly started: Promise<VoiceRecorder>;
  /** Null until the microphone is there. */
  recorder: VoiceRecorder | null;
}

/** A note is stored as a whole each time, so ever more rarely. */
const FIRST_SAVE_MS = 5000;

const recordings = new WeakMap<OpenVoiceNote, Recording>();

/** They show the notes that wait, too, and hear the ids of those that are stored, and then sent or thrown away. */
export const otherTabs = defineResource("voiceNotesInOtherTabs", "account", (app) => {
  const tabs = new BroadcastChannel("velmo.voiceNotes");
  tabs.addEventListener("message", ({ data: { finished } }) => {
    const note = findNote(app, finished);
    if (note) closeVoiceNote(app, note);
  });
  app.account?.signal.addEventListener("abort", () => tabs.close());
  return tabs;
});

/** The user has sent it or thrown it away. */
export function finishVoiceNote(app: AppRuntime, note: OpenVoiceNote): void {
  closeVoiceNote(app, note);
  app.resource(otherTabs).postMessage({ finished: note.id });
}

/** The same in every tab, so that a note which two of them send arrives once. */
export function requestIdOfNote({ id }: OpenVoiceNote): string {
  return id.replace(/.*#voice:/, "");
}

function findNote(app: AppRuntime, id: unknown): OpenVoiceNote | undefined {
  const { notes } = app.slice(voiceNotes).get();
  return notes.find((note) => note.id === id);
}

export function findRecording(note: OpenVoiceNote): Recording | undefined {
  return recordings.get(note);
}

/** As "2 голосовых": the one being recorded, and all that wait, in other tabs too. */
export async function countUnsentNotes(app: AppRuntime): Promise<string[]> {
  const stored = await app
    .resource(draftRepository)
    .loadUserDrafts(currentUserId(app))
    .catch(() => []);
  const { notes } = app.slice(voiceNotes).get();
  const { size } = new Set([...notes, ...stored.filter(({ draft }) => draft.mode === "voice")].map(({ id }) => id));
  return size > 0 ? [countOf(size, ["голосовое", "голосовых", "голосовых"])] : [];
}

/**
 * Opens the microphone for a new voice note. Only another chat, a call or the end of the session closes it, and what
 * was said until then waits in its chat, also across a restart.
 */
export function startRecording(app: AppRuntime, note: OpenVoiceNote): Recording {
  const stop = new AbortController();
  const end = loginSignal(app);
  const started = startVoiceRecorder(AbortSignal.any([stop.signal, end]));
  const recording: Recording = { started, recorder: null };
  recordings.set(note, recording);
  app.resource(otherTabs);
  // A page that is being left has no time to load what stores the note. A failure is tried again by then.
  loadAttachmentCode().catch(() => {});
  started.then(
    (recorder) => (recording.recorder = recorder),
    // Whoever shows the recording tells of it.
    () => {},
  );

  // Held until it is on the device as a whole, or off it: no other tab may offer it before.
  const drafts = app.resource(draftStore);
  const over = Promise.withResolvers<unknown>();
  void navigator.locks?.request(note.id, async () => {
    await over.promise;
    await drafts.flush(note.id);
  });

  const talkBefore = currentTalk(app);
  const save = () => void keep(app, note, recording.recorder);
  // A page can also end without a word.
  let nextSave: ReturnType<typeof setTimeout>;
  function saveInTime(delayMs: number) {
    nextSave = setTimeout(() => {
      save();
      saveInTime(2 * delayMs);
    }, delayMs);
  }
  saveInTime(FIRST_SAVE_MS);
  const stopSaving = whenLeaving(save);
  function askFirst(event: BeforeUnloadEvent) {
    event.preventDefault();
    // Later, a page that goes has little time left for it.
    save();
  }
  addEventListener("beforeunload", askFirst, stop);

  function follow() {
    const isKept = app.slice(voiceNotes).get().notes.includes(note);
    const isElsewhere = app.slice(openConversation).get().activeConversationId !== note.conversationId;
    const talk = currentTalk(app);
    const isOver = !isKept || isElsewhere || end.aborted || (talk !== "" && talk !== talkBefore);
    if (stop.signal.aborted || !isOver) return;
    stop.abort();
    clearTimeout(nextSave);
    for (const unsubscribe of [...watching, stopSaving]) unsubscribe();
    app.slice(voiceNotes).set(({ liveNote }) => ({ liveNote: liveNote === note ? null : liveNote }));
    over.resolve(isKept && keepWhatWasSaid(app, note, recording));
  }
  const watching = [voiceNotes, openConversation, calls, conferences].map((key) =>
    app.slice<object>(key).store.subscribe(follow),
  );
  end.addEventListener("abort", follow);
  // The user may have gone on while this code was loading.
  follow();
  return recording;
}

/** The call or conference that hears this device. One that only rings does not. */
function currentTalk(app: AppRuntime): string {
  const { activeCallId, callsById } = app.slice(calls).get();
  const isInCall = callsById[activeCallId]?.current_device_state === "joined";
  return isInCall ? activeCallId : app.slice(conferences).get().activeConferenceId;
}

async function keepWhatWasSaid(app: AppRuntime, note: OpenVoiceNote, { started, recorder }: Recording) {
  const { conversationId } = note;
  // At once, if it can be: its chat may be on its way out, and what waits there is about to be looked for.
  const isKept = keep(app, note, recorder);
  const granted = await started.catch(() => null);
  // It may have been given up together with its chat.
  if (!app.slice(voiceNotes).get().notes.includes(note)) return;
  if (!isKept && !keep(app, note, granted)) return closeVoiceNote(app, note);
  const chat = findConversation(app, conversationId);
  if (!chat || app.slice(openConversation).get().activeConversationId === conversationId) return;
  const title = conversationTitle(chat, viewerOf(app));
  app.do.status.setNotice(`Запись остановлена. Голосовое ждёт отправки в чате «${title}».`);
}

/** On the device, as the chat's drafts are. Tells whether there is anything to keep. */
function keep(app: AppRuntime, { id }: OpenVoiceNote, recorder: VoiceRecorder | null): boolean {
  const said = recorder?.take();
  const draft = said && draftOf(EMPTY_SNAPSHOT, { mode: "voice", attachments: [said.file] });
  if (!draft) return false;
  void app.do.drafts.replaceDraft(id, draft);
  app.resource(otherTabs).postMessage({ stored: id });
  return true;
}
