import { currentPinScope, type PinScope } from "../../conversations/list/sidebarFilterRules.ts";
import type { ConversationSummary, PinState } from "../../records/conversation.ts";

type PinnedChat = Pick<ConversationSummary, "space_id" | "pin_state">;

export const defaultPinScope = currentPinScope(null);

export function isSamePinScope(pin: Pick<PinState, "scope_type" | "scope_id">, scope = defaultPinScope): boolean {
  return pin.scope_type === scope.scope_type && (pin.scope_id ?? "").trim() === scope.scope_id.trim();
}

export function findPersonalPin(pins: readonly PinState[] | undefined, scope = defaultPinScope): PinState | undefined {
  return findPin(pins, "personal", scope);
}

/** Outside a space's lists it finds the pin of the chat's own space, so that a menu can take it off from anywhere. */
export function findSpaceWidePin(chat: PinnedChat, shown = defaultPinScope): PinState | undefined {
  const scope = spaceWidePinScope(chat, shown);
  return scope && findPin(chat.pin_state, "space_wide", scope);
}

/** Where a pin for everyone belongs while this list is shown. A chat outside any space can have none. */
export function spaceWidePinScope({ space_id }: PinnedChat, shown: PinScope): PinScope | undefined {
  if (!space_id) return undefined;
  return isSpaceScope(shown) ? shown : { scope_type: "space", scope_id: space_id };
}

/** A pin for a whole space shows only in that space's lists. */
export function showsPinMark({ pin_state }: PinnedChat, scope: PinScope): boolean {
  return Boolean(findPersonalPin(pin_state, scope) || (isSpaceScope(scope) && findPin(pin_state, "space_wide", scope)));
}

function findPin(pins: readonly PinState[] | undefined, kind: PinState["pin_kind"], scope: PinScope) {
  return pins?.find((pin) => pin.pin_kind === kind && isSamePinScope(pin, scope));
}

function isSpaceScope({ scope_type }: PinScope): boolean {
  return scope_type === "space" || scope_type === "space_folder";
}
