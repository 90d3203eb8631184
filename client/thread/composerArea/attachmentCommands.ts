import { createPoll } from "./commands/createPoll.ts";
import { pickAnyFiles, pickImages, pickVideos } from "./commands/pickFiles.ts";
import type { ComposerCommand } from "./composerFacts.ts";

/** The "+" menu, from the top. */
export const attachmentCommands: readonly ComposerCommand[] = [createPoll, pickImages, pickVideos, pickAnyFiles];
