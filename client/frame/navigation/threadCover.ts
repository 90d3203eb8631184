import type { navigation } from "./navigationState.ts";

/** Whether something stands before the open conversation, so that nobody is reading it. */
export function isThreadCovered({ detailsPanel, sidePage }: ReturnType<typeof navigation.initial>): boolean {
  return detailsPanel !== null || sidePage !== null;
}
