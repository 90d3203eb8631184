import type { AppRuntime } from "../../runtime/runtime.ts";
import { memberSelection, type PickedMember } from "./memberSelection.ts";

export function toggleGroupMemberCandidate(app: AppRuntime, { id, label, avatarSrc }: PickedMember): void {
  app.slice(memberSelection).set(({ selectedGroupMembers: held }) => {
    const others = held.filter((member) => member.id !== id);
    if (others.length < held.length) return { selectedGroupMembers: others };
    // The next name is typed at once.
    return { selectedGroupMembers: [...held, { id, label, avatarSrc }], memberPickerQuery: "" };
  });
}
