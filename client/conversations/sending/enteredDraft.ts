import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { type ComposerDraft, draftId } from "../drafts/composerDraft.ts";
import { writableConversationId } from "../drafts/composerState.ts";
import { draftStore } from "../drafts/draftStore.ts";

export const STILL_FORWARDING = "Дождитесь окончания пересылки в этот чат.";

/** What an Enter sends or saves; null when it may do nothing now. */
export function enteredDraft(app: AppRuntime): ComposerDraft | null {
  const conversationId = writableConversationId(app);
  const drafts = app.resource(draftStore);
  const draft = drafts.shownDraft(conversationId);
  const { place, forward } = drafts.getConversation(draftId(conversationId, "forward")) ?? {};
  // A further Enter, as long as nobody has written in the field that the forward has left.
  const isForForward = place === "sending" && forward?.sentAtRevision === drafts.draftRevision(conversationId);
  const awaitsAi = draft?.attachments.some((file) => getFileEditMeta(file)?.pendingAI);
  if (isForForward) app.do.status.setNotice(STILL_FORWARDING);
  else if (awaitsAi) app.do.status.setNotice("Сначала примените или отбросьте результат ИИ в редакторе фото.");
  return isForForward || awaitsAi ? null : draft;
}
