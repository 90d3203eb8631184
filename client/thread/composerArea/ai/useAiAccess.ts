import { canPublishInConversation } from "../../../conversations/display/conversationTexts.ts";
import { composerState } from "../../../conversations/drafts/composerState.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { useSlice } from "../../../runtime/context.ts";
import type { ComposerFacts } from "../composerFacts.ts";

/** `obstacle` says why the composer can take no text from the AI just now. */
export function useAiAccess({ conversation, enabled, mode }: ComposerFacts) {
  const busy = useSlice(statusLine, (status) => status.busy);
  const { composerHasText, composerHasMentions, composerSticker } = useSlice(composerState, (state) => state);
  let obstacle = "";
  if (!enabled || mode === "forward") obstacle = "Сообщение сейчас нельзя редактировать.";
  else if (busy) obstacle = "Дождитесь завершения текущего действия.";
  else if (composerHasMentions) obstacle = "Исправление недоступно для сообщений с упоминаниями.";
  const canCreatePost = enabled && mode === "compose" && !composerSticker && canPublishInConversation(conversation);
  return { obstacle, canCreatePost, hasText: composerHasText };
}
