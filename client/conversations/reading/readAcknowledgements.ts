import { ReadAckSequencer } from "../../core/reading/ReadAckSequencer.ts";
import { defineResource } from "../../runtime/runtime.ts";

export const readAcknowledgements = defineResource("readAcknowledgements", "account", () => new ReadAckSequencer());
