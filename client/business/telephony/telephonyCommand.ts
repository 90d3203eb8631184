import type { Command } from "../../frame/Command.ts";
import { PhoneGlyph } from "../../look/icons/glyphs.ts";
import type { SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";

export const telephonyCommand: Command<SpaceFacts> = {
  icon: PhoneGlyph,
  label: () => "Настройки телефонии (SIP)",
  isOffered: ({ isManager }) => isManager,
  run: (app, { spaceId }) => app.do.navigation.openDetailsPanel({ type: "space-telephony", spaceId }),
};
