import type { Message } from "../../records/message.ts";
import { soundMessage } from "../../records/soundRecords.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { hasErrorCode, hasErrorStatus } from "../requests/ApiRequestError.ts";
import { route } from "./wire.ts";

export interface ForwardingCapabilities {
  server_side_forwarding?: boolean;
  version?: number;
}

export interface ForwardRequest {
  source_conversation_id: string;
  source_message_id: string;
  client_request_id: string;
}

type ConfirmRisk = () => boolean | Promise<boolean>;

export class ForwardCancelledError extends Error {
  override readonly name = "ForwardCancelledError";

  constructor() {
    super("Пересылка отменена");
  }
}

/** Resolves to nothing when the server does not forward: the caller then sends the message anew. */
export function apiForwardMessages(token: string, targetId: string, forward: ForwardRequest, confirmRisk: ConfirmRisk) {
  return forwardWithServerConfirmation({
    capabilities: () => apiRequest<ForwardingCapabilities>("/v1/forwarding/capabilities", { token }),
    send: (acknowledged) =>
      apiRequest<Message>(route`/v1/conversations/${targetId}/forwards`, {
        method: "POST",
        token,
        body: { ...forward, warning_acknowledged: acknowledged },
        timeoutMs: 120_000,
      }).then(soundMessage),
    confirmRisk,
  });
}

/** The server holds back a message with a risky file until the user has been warned. */
export async function forwardWithServerConfirmation<Reply>(steps: {
  capabilities(): Promise<ForwardingCapabilities>;
  send(acknowledged: boolean): Promise<Reply>;
  confirmRisk: ConfirmRisk;
}): Promise<Reply | undefined> {
  const capabilities = await steps.capabilities().catch((error: unknown): ForwardingCapabilities => {
    if (hasErrorStatus(error, 404, 405, 501)) return { server_side_forwarding: false };
    throw error;
  });
  if (capabilities.server_side_forwarding === false) return undefined;
  if (capabilities.server_side_forwarding !== true || capabilities.version !== 1) {
    throw new Error("Сервер вернул неподдерживаемые параметры пересылки");
  }
  try {
    return await steps.send(false);
  } catch (error) {
    if (!hasErrorStatus(error, 428) || !hasErrorCode(error, "forward_confirmation_required")) throw error;
    if (!(await steps.confirmRisk())) throw new ForwardCancelledError();
    return steps.send(true);
  }
}
