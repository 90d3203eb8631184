import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId, type Login } from "../../session/login.ts";

/** For whom and where the AI works. */
export interface AiContext {
  readonly accountId: string;
  readonly conversationId: string;
  /** While a sent message is being edited. */
  readonly messageId?: string;
  login(): Login | null;
}

export function aiContextOf(app: AppRuntime, conversationId: string, messageId?: string): AiContext {
  return { accountId: currentUserId(app), conversationId, messageId, login: () => currentLogin(app) };
}
