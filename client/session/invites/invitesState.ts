import type { InviteSummary } from "../../records/account.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const invitesState = defineSlice("invites", "account", () => ({
  invitesSummary: null as InviteSummary | null,
  inviteGenerating: false,
  /** Shown in the panel: the shell's error line would lie behind it. */
  error: "",
}));
