import { useTyped } from "../../frame/forms/useTyped.ts";

/** Open for whoever changes this conference's plan, and still open when they come back to it. */
export function usePlanEditor(conferenceId: string) {
  return useTyped<{ isOpen: boolean }>(`page:planEditor:${conferenceId}`);
}
