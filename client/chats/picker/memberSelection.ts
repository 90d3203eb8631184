import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";

/** Kept with its name, because the search that found the person may be long over. */
export interface PickedMember {
  readonly id: string;
  readonly label: string;
  readonly avatarSrc?: string;
}

/** Who is about to join something. The picks outlive a look elsewhere, and stay until these people have joined. */
export const memberSelection = defineSlice("memberSelection", "account", () => ({
  /** The id of a space or a chat, or the name of a group that is still to be made. */
  pickedFor: "",
  /** In the order in which they were picked. */
  picked: {} as Readonly<Record<string, readonly PickedMember[]>>,
  memberPickerQuery: "",
}));

const NOBODY: readonly PickedMember[] = [];

export function pickedMembers({ picked, pickedFor }: ReturnType<typeof memberSelection.initial>) {
  return picked[pickedFor] ?? NOBODY;
}

export function pickFor(app: AppRuntime, pickedFor: string): void {
  app.slice(memberSelection).set({ pickedFor, memberPickerQuery: "" });
}

export function setPicked(app: AppRuntime, pickedFor: string, members: readonly PickedMember[]): void {
  app.slice(memberSelection).set(({ picked }) => ({ picked: { ...picked, [pickedFor]: members } }));
}

/** These people have joined. */
export function endPicking(app: AppRuntime, pickedFor: string): void {
  setPicked(app, pickedFor, []);
  app.slice(contactDiscovery).set({ contactsInput: "", contactsErrors: [] });
}
