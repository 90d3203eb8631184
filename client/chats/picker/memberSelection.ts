import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** Kept with its name, because the search that found the person may be long over. */
export interface PickedMember {
  readonly id: string;
  readonly label: string;
  readonly avatarSrc?: string;
}

/** Who is about to join something, in the order in which they were picked. */
export const memberSelection = defineSlice("memberSelection", "account", () => ({
  selectedGroupMembers: [] as readonly PickedMember[],
  memberPickerQuery: "",
}));

export function clearMemberSelection(app: AppRuntime): void {
  app.slice(memberSelection).set(memberSelection.initial());
}
