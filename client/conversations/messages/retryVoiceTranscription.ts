import { apiRetryVoiceTranscription } from "../../core/endpoints/messages.ts";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

const UNAVAILABLE_TEXT =
  "Повторить пока нельзя. Последняя попытка уже изменила статус или для этого сообщения нет доступного задания.";

/** The new transcript comes as an event. */
export async function retryVoiceTranscription(app: AppRuntime, { id, conversation_id }: Message): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const queued = { transcript_status: "queued", transcript_error_message: "", transcript_reason_code: "" };
  app.do.messages.patchMessage(id, conversation_id, queued);
  try {
    await apiRetryVoiceTranscription(login.accessToken, conversation_id, id);
  } catch (error) {
    if (!login.isCurrent()) return;
    const transcript_error_message =
      error instanceof ApiRequestError && error.code === "transcription_retry_unavailable"
        ? UNAVAILABLE_TEXT
        : describeFailure(error, "Не удалось повторить транскрипцию голосового сообщения");
    // Only the answer may have been lost: what an event has said since then stands.
    app.do.messages.transformMessages(conversation_id, (held) =>
      held.id === id && held.transcript_status === "queued"
        ? { ...held, transcript_status: "failed", transcript_error_message }
        : held,
    );
  }
}
