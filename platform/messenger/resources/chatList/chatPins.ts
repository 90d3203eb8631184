import { randomUUID } from "node:crypto";
import type { PinState } from "../../../../client/records/conversation.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { listedSeats, seatIn, type Seat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";
import { pinLink, unpinLink } from "../spaceFolders/chatLinks.ts";

const SCOPES = ["all", "folder", "space", "space_folder"] as const;

/** Chats pinned in one list: by a person for themselves, or for everyone by those who run the chat's space. */
export function chatPins(messenger: Messenger): void {
  const { organisation } = messenger;
  const spaceOf = ({ conversation }: Seat) => organisation.spaces.get(conversation.spaceId ?? "");

  /** Whether the list that the pin names exists for this member and can hold such a pin. */
  function fitsScope(seat: Seat, { scope_type, scope_id, pin_kind }: PinState): boolean {
    const space = spaceOf(seat);
    if (scope_type === "space") return space?.id === scope_id;
    if (scope_type === "space_folder") return Boolean(space?.folders.some(({ id }) => id === scope_id));
    if (pin_kind === "space_wide") return false;
    return scope_type === "all" || seat.member.user.folders.some(({ id }) => id === scope_id);
  }

  function changePins(seat: Seat, kind: PinState["pin_kind"], change: (pins: PinState[]) => PinState[]) {
    const { conversation, member } = seat;
    if (kind === "personal") {
      member.pins = change(member.pins);
      return void tellConversation(messenger, seat);
    }
    if ((spaceOf(seat)?.roles.get(member.user.id) ?? "member") === "member") {
      throw new Refusal(403, "forbidden", "Закреплять чаты для всех могут только администраторы пространства.");
    }
    conversation.spacePins = change(conversation.spacePins ?? []);
    for (const listener of audience(messenger, conversation)) tellConversation(messenger, listener);
  }

  messenger.route("POST /v1/chat-pins", ({ user, body }) => {
    const scope_type = SCOPES.find((scope) => scope === body.text("scope_type"));
    const scope_id = body.text("scope_id");
    const pin_kind = body.text("pin_kind") === "space_wide" ? "space_wide" : "personal";
    const pinned_at = timeText(Date.now());
    const pin: PinState | undefined = scope_type && { id: randomUUID(), pin_kind, scope_type, scope_id, pinned_at };
    if (pin && body.text("space_link_id")) {
      pinLink(messenger, user, body.text("space_link_id"), pin);
      return pin;
    }
    const seat = seatIn(organisation, body.text("conversation_id"), user.id);
    if (!pin || !fitsScope(seat, pin)) throw new Refusal(400, "invalid_pin", "В этом списке закрепить чат нельзя.");
    const isElsewhere = (held: PinState) => held.scope_type !== scope_type || held.scope_id !== scope_id;
    changePins(seat, pin_kind, (pins) => [...pins.filter(isElsewhere), pin]);
    return pin;
  });

  messenger.route("DELETE /v1/chat-pins/:pin", ({ user, param }) => {
    for (const seat of listedSeats(organisation, user)) {
      const pin = [...seat.member.pins, ...(seat.conversation.spacePins ?? [])].find(({ id }) => id === param("pin"));
      if (pin) return changePins(seat, pin.pin_kind, (pins) => pins.filter((other) => other !== pin));
    }
    if (!unpinLink(messenger, user, param("pin"))) throw new Refusal(404, "pin_not_found", "Чат уже откреплён.");
  });
}
