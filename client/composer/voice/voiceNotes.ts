import { useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** From the press on the microphone until it is sent or thrown away. It is its chat's, whatever covers the thread. */
export interface OpenVoiceNote {
  readonly conversationId: string;
}

export const voiceNotes = defineSlice("voiceNotes", "account", () => ({
  /** At most one a chat: the one being recorded, and those that wait to be sent. */
  notes: [] as readonly OpenVoiceNote[],
  /** The microphone is open for it. */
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

export function openVoiceNote(app: AppRuntime, conversationId: string): void {
  app.slice(voiceNotes).set(({ notes }) => ({ notes: [...notes, { conversationId }] }));
}

export function closeVoiceNote(app: AppRuntime, conversationId: string): void {
  app.slice(voiceNotes).set(({ notes }) => ({ notes: notes.filter((note) => note.conversationId !== conversationId) }));
}
