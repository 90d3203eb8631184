import { calls } from "../../calls/state/callState.ts";
import { conferences } from "../../calls/state/conferenceState.ts";
import { pausePlayers } from "../../content/media/players.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useSlice } from "../../runtime/context.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { loginSignal } from "../../session/login.ts";
import type { VoiceRecorder } from "./voiceRecorder.ts";

const NO_NOTE = {
  /** The chat whose voice note is being recorded, whatever covers its thread. */
  conversationId: "",
  /** Closes the microphone. What was said until then can still be sent. */
  stop: null as AbortController | null,
  /** Null until the microphone is there. */
  recorder: null as VoiceRecorder | null,
};

export const voiceNotes = defineSlice("voiceNotes", "account", () => ({
  ...NO_NOTE,
  /** Its composer is on screen, and with it the bar that tells of an open microphone. */
  isBarShown: false,
}));

export function showRecordingBar(app: AppRuntime, isBarShown: boolean): void {
  app.slice(voiceNotes).set({ isBarShown });
}

export function useIsRecording(conversationId: string): boolean {
  return useSlice(voiceNotes, (notes) => conversationId !== "" && notes.conversationId === conversationId);
}

/** Its failure is written for the user. */
export async function recordVoiceNote(app: AppRuntime, conversationId: string): Promise<void> {
  const notes = app.slice(voiceNotes);
  const stop = new AbortController();
  notes.set({ conversationId, stop, recorder: null });
  const isOpen = () => notes.get().stop === stop;
  pausePlayers();
  try {
    const { startVoiceRecorder } = await import("./voiceRecorder.ts");
    const recorder = await startVoiceRecorder(AbortSignal.any([stop.signal, loginSignal(app)]));
    if (isOpen()) notes.set({ recorder });
  } catch (failure) {
    if (!isOpen()) return;
    closeVoiceNote(app);
    throw failure;
  }
}

/** It has been sent, or is thrown away. */
export function closeVoiceNote(app: AppRuntime): void {
  const notes = app.slice(voiceNotes);
  notes.get().stop?.abort();
  notes.set(NO_NOTE);
}

/** Nobody records for a chat that is no longer open. */
export const endRecording: Effect = {
  id: "composer.endRecording",
  inputs: (app) => [app.slice(openConversation).get().activeConversationId],
  run: (app) => () => closeVoiceNote(app),
};

/** What is said in a call is not meant for the voice note, and what a recording says is not meant for the call. */
export const giveWayToCall: Effect = {
  id: "composer.giveWayToCall",
  inputs: (app) => [currentTalk(app)],
  run(app) {
    if (!currentTalk(app)) return;
    app.slice(voiceNotes).get().stop?.abort();
    pausePlayers();
  },
};

/** The call or conference that hears this device. One that only rings does not. */
function currentTalk(app: AppRuntime): string {
  const { activeCallId, callsById } = app.slice(calls).get();
  const isInCall = callsById[activeCallId]?.current_device_state === "joined";
  return isInCall ? activeCallId : app.slice(conferences).get().activeConferenceId;
}
