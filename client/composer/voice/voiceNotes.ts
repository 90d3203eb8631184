import { useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** From the press on the microphone until it is sent or thrown away. It is its chat's, whatever covers the thread. */
export interface OpenVoiceNote {
  /** Of the draft that keeps it while it waits to be sent. */
  readonly id: string;
  readonly conversationId: string;
}

export const voiceNotes = defineSlice("voiceNotes", "account", () => ({
  /** The one being recorded, and those that wait to be sent. A chat shows its first. */
  notes: [] as readonly OpenVoiceNote[],
  /** The microphone is open for it, or about to be. */
  liveNote: null as OpenVoiceNote | null,
  /** Its composer is on screen, and with it the bar that tells of an open microphone. */
  isBarShown: false,
}));

export function hasVoiceNote(app: AppRuntime, conversationId: string): boolean {
  return app
    .slice(voiceNotes)
    .get()
    .notes.some((note) => note.conversationId === conversationId);
}

export function useVoiceNote(conversationId: string): OpenVoiceNote | undefined {
  return useSlice(voiceNotes, ({ notes }) => notes.find((note) => note.conversationId === conversationId));
}

/** Whatever shows it first starts the recording. */
export function openVoiceNote(app: AppRuntime, note: OpenVoiceNote): void {
  app.slice(voiceNotes).set(({ notes }) => ({ notes: [...notes, note], liveNote: note }));
}

export function closeVoiceNote(app: AppRuntime, closed: OpenVoiceNote): void {
  hideVoiceNote(app, closed);
  void app.do.drafts.replaceDraft(closed.id, null);
}

/** For one that cannot be shown. What was recorded stays on the device, and is there again after the next start. */
export function hideVoiceNote(app: AppRuntime, hidden: OpenVoiceNote): void {
  app.slice(voiceNotes).set(({ notes, liveNote }) => ({
    notes: notes.filter((note) => note !== hidden),
    liveNote: liveNote === hidden ? null : liveNote,
  }));
}
