import { hasForwardTargets } from "../../conversations/forwarding/forwardTargets.ts";
import { ForwardGlyph } from "../../look/icons/glyphs.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isKnownToServer, type MessageCommand } from "../menu/messageFacts.ts";
import type { SelectionCommand } from "../selection/selectionFacts.ts";

const command = {
  icon: ForwardGlyph,
  label: () => "Переслать",
  isDisabled: (app: AppRuntime) => !hasForwardTargets(app),
};

export const forward: MessageCommand = {
  ...command,
  isOffered: isKnownToServer,
  run: (app, { message }) => message && openPicker(app, [message]),
};

export const forwardSelection: SelectionCommand = {
  ...command,
  isOffered: () => true,
  run: (app, { messages }) => openPicker(app, messages),
};

function openPicker(app: AppRuntime, messages: readonly Message[]) {
  app.do.navigation.showDialog({ type: "forward", messages });
}
