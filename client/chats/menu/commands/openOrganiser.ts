import { EnvelopeGlyph } from "../../../look/icons/glyphs.ts";
import type { ChatCommand } from "../ChatFacts.ts";

export const openOrganiser: ChatCommand = {
  icon: EnvelopeGlyph,
  label: () => "Открыть организатор мероприятия",
  isOffered: ({ place, organiserPage }) => place === "header" && organiserPage !== null,
  run(app, { organiserPage }) {
    if (organiserPage) app.do.navigation.openDetailsPanel(organiserPage);
  },
};
