import { PollGlyph } from "../../../look/icons/glyphs.ts";
import type { ComposerCommand } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";

export const createPoll: ComposerCommand = {
  icon: PollGlyph,
  label: () => "Опрос",
  isOffered: ({ conversation }) => Boolean(conversation?.polls_enabled),
  run: (app) => app.slice(composerView).set({ isPollComposerOpen: true }),
};
