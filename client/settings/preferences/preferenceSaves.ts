import { defineSlice } from "../../runtime/slice.ts";

export type Preference = "muteNewPublicSpaceGroups" | "hideThreadsFromChatLists";

interface PreferenceSave {
  /** The value on its way to the server. The session takes it only when it is confirmed. */
  saving?: boolean;
  error?: string;
}

export const preferenceSaves = defineSlice<Partial<Record<Preference, PreferenceSave>>>(
  "preferenceSaves",
  "account",
  () => ({}),
);
