import { useOldTyped } from "../../frame/forms/oldTyped.ts";

/** Open for whoever changes this conference's plan, and still open when they come back to it. */
export function usePlanEditor(conferenceId: string) {
  return useOldTyped<{ isOpen: boolean }>(`page:planEditor:${conferenceId}`);
}
