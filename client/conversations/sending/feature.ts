import type { Feature } from "../../runtime/runtime.ts";
import { createSendingHandlers } from "./sendingHandlers.ts";

export const sendingFeature: Feature = { handlers: { sending: createSendingHandlers } };
