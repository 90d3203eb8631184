import { PeopleGlyph, PersonCircleGlyph, PinGlyph } from "../../../look/icons/glyphs.ts";
import type { PinState } from "../../../records/conversation.ts";
import { findPersonalPin, findSpaceWidePin } from "../../marks/pins.ts";
import type { PinKind } from "../chatActions.ts";
import type { ChatCommand, ChatSubmenu } from "../ChatFacts.ts";

const LABELS: Record<PinKind, { pin: string; unpin: string }> = {
  personal: { pin: "Закрепить для меня", unpin: "Открепить для меня" },
  space_wide: { pin: "Закрепить для всех", unpin: "Открепить для всех" },
};

export const pinSubmenu: ChatSubmenu = {
  icon: PinGlyph,
  title: "Закрепить",
  isOffered: () => true,
  groups: ({ chat, pinScope }) => [
    [
      togglePin("personal", findPersonalPin(chat.pin_state, pinScope)),
      togglePin("space_wide", findSpaceWidePin(chat, pinScope)),
    ],
  ],
};

function togglePin(kind: PinKind, pin: PinState | undefined): ChatCommand {
  const isPersonal = kind === "personal";
  return {
    icon: isPersonal ? PersonCircleGlyph : PeopleGlyph,
    label: () => (pin ? LABELS[kind].unpin : LABELS[kind].pin),
    isOffered: ({ chat }) => isPersonal || Boolean(chat.space_id),
    run: (app, { chat, pinScope }) =>
      pin?.id
        ? app.do.chatActions.unpinConversation(pin.id)
        : app.do.chatActions.pinConversation(chat.id, kind, pinScope),
  };
}
