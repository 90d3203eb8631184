import { ReadAckSequencer } from "../../core/reading/ReadAckSequencer.ts";
import { type AppRuntime, defineResource, type Effect } from "../../runtime/runtime.ts";
import { isConnected } from "../../session/login.ts";

export const readAcknowledgements = defineResource("readAcknowledgements", "account", () => new ReadAckSequencer());

/** Up to which message a chat was read while the server could not be told. */
export const unheardReadings = defineResource("unheardReadings", "account", () => new Map<string, string>());

/** The thread reports a message once, and its reader may have left the chat when the network is back. */
export const repeatReadingsEffect: Effect = {
  id: "conversations.repeatReadings",
  inputs: (app) => [isConnected(app)],
  run(app) {
    if (isConnected(app)) repeatReadings(app);
  },
};

export function repeatReadings(app: AppRuntime): void {
  const unheard = app.resource(unheardReadings);
  const readings = [...unheard];
  unheard.clear();
  for (const [conversationId, messageId] of readings) {
    void app.do.reading.markConversationRead(conversationId, messageId);
  }
}
