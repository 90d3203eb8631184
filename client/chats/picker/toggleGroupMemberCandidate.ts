import type { AppRuntime } from "../../runtime/runtime.ts";
import { memberSelection, pickedMembers, setPicked, type PickedMember } from "./memberSelection.ts";

export function toggleGroupMemberCandidate(app: AppRuntime, { id, label, avatarSrc }: PickedMember): void {
  const selection = app.slice(memberSelection).get();
  const held = pickedMembers(selection);
  const others = held.filter((member) => member.id !== id);
  setPicked(app, selection.pickedFor, others.length < held.length ? others : [...held, { id, label, avatarSrc }]);
}
