import { attach } from "./commands/attach.ts";
import { emoji } from "./commands/emoji.ts";
import { recordVoice } from "./commands/recordVoice.ts";
import { schedule } from "./commands/schedule.ts";
import type { ComposerButton } from "./composerFacts.ts";

export const buttonsBeforeField: readonly ComposerButton[] = [attach];

/** The microphone stays last: the send button takes its place. */
export const buttonsAfterField: readonly ComposerButton[] = [schedule, emoji, recordVoice];
