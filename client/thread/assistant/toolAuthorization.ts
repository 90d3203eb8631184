import { TOOL_AUTH_WINDOW_NAME } from "../../../shared/desktop/bridge.ts";
import { asRecord, isOneOf } from "../../../shared/untrusted.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId, loginSignal } from "../../session/login.ts";
import { lastOwnResendableMessage, withSkippedConnector, type ResendableRequest } from "./assistantRules.ts";
import { showToolAuthFrame } from "./ToolAuthFrameDialog.tsx";

const COMPLETIONS = ["calendar-auth-complete", "bitrix-auth-complete", "headhunter-auth-complete"];
const POPUP = { width: 720, height: 860 };

/** The sign-in under way. It belongs to no card: an answer's row may be replaced when the answer is complete. */
const toolSignIn = defineResource("toolSignIn", "account", () => ({ current: null as AbortController | null }));

/** Opens the tool's page and, once that reports success, asks the assistant again. `url` has been checked. */
export function openToolAuthorization(app: AppRuntime, cardMessageId: string, url: string, title: string): void {
  const conversationId = openChatId(app);
  const request = requestAbove(app, cardMessageId);
  const held = app.resource(toolSignIn);
  held.current?.abort();
  const signIn = (held.current = new AbortController());
  // Nobody else may find the tool's page open, or have it answer into their chat.
  const signal = AbortSignal.any([signIn.signal, loginSignal(app)]);

  const popup = window.open(url, TOOL_AUTH_WINDOW_NAME, popupFeatures());
  const frame = popup ? undefined : showToolAuthFrame({ url, title }, () => signIn.abort());
  popup?.focus();
  const stopWatching = app.slice(openConversation).store.subscribe(() => {
    if (frame && openChatId(app) !== conversationId) signIn.abort();
  });

  function complete({ source, data }: MessageEvent) {
    if (!source || source !== (popup ?? frame?.page()) || !isOneOf(COMPLETIONS, asRecord(data).type)) return;
    signIn.abort();
    if (request && openChatId(app) === conversationId) void resend(app, request);
    else app.do.status.setNotice("Подключение готово. Повторите запрос ассистенту.");
  }

  function end() {
    stopWatching();
    popup?.close();
    frame?.close();
  }

  window.addEventListener("message", complete, { signal });
  signal.addEventListener("abort", end);
}

/** Asks the assistant again, and tells it to do without that service. */
export async function skipToolAuthorization(app: AppRuntime, cardMessageId: string, provider: string): Promise<void> {
  const request = requestAbove(app, cardMessageId);
  if (!request) return app.do.status.setNotice("Не нашли ваш запрос. Напишите его ассистенту ещё раз.");
  app.resource(toolSignIn).current?.abort();
  await resend(app, withSkippedConnector(request, provider));
}

function resend(app: AppRuntime, { parts, ...request }: ResendableRequest) {
  const options = parts.length > 0 ? parts : undefined;
  return app.do.sending.sendMessage(openChatId(app), { kind: "text", ...request, parts: options });
}

/** What the card answers: the user may have written something else since. */
function requestAbove(app: AppRuntime, cardMessageId: string): ResendableRequest | undefined {
  const { messages } = app.slice(openConversation).get().openWindow;
  const place = messages.findIndex(({ id }) => id === cardMessageId);
  // An answer that is still being written is no message yet.
  return lastOwnResendableMessage(place < 0 ? messages : messages.slice(0, place), currentUserId(app));
}

function openChatId(app: AppRuntime): string {
  return app.slice(openConversation).get().activeConversationId;
}

function popupFeatures(): string {
  const { width, height } = POPUP;
  const left = Math.max(0, Math.round(screenX + (outerWidth - width) / 2));
  const top = Math.max(0, Math.round(screenY + (outerHeight - height) / 2));
  return `width=${width},height=${height},left=${left},top=${top},resizable=yes,scrollbars=yes`;
}
