import type { AppRuntime } from "../../runtime/runtime.ts";
import { memberSelection, type PickedMember } from "./memberSelection.ts";

export function toggleGroupMemberCandidate(app: AppRuntime, { id, label, avatarSrc }: PickedMember): void {
  app.slice(memberSelection).set(({ selectedGroupMembers: held }) => {
    const others = held.filter((member) => member.id !== id);
    return { selectedGroupMembers: others.length < held.length ? others : [...held, { id, label, avatarSrc }] };
  });
}
