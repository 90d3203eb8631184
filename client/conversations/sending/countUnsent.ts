import { countOf, type PluralForms } from "../../look/plural.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { conversationOfDraft, isWorthKeeping } from "../drafts/composerDraft.ts";
import { draftStore } from "../drafts/draftStore.ts";
import { conversationList, findConversation } from "../list/conversationList.ts";
import { outbox } from "./outbox.ts";

/** What has not left, as "2 черновика", in the chats that the user can open. Until the list is known, in all. */
export function countUnsent(app: AppRuntime): string[] {
  const drafts = app.resource(draftStore);
  const { listLoaded } = app.slice(conversationList).get();
  const isFound = (conversationId: string) => !listLoaded || findConversation(app, conversationId) !== undefined;
  const messages = app.resource(outbox).messages.filter((message) => isFound(message.conversation_id));
  const written = drafts.ids.filter((id) => {
    const draft = drafts.getConversation(id);
    // The text of a message that was refused stands in the field as well.
    return draft && isWorthKeeping(draft) && !draft.failedRequestId && isFound(conversationOfDraft(id));
  });
  const counts: [number, PluralForms][] = [
    [messages.length, ["сообщение", "сообщения", "сообщений"]],
    [written.length, ["черновик", "черновика", "черновиков"]],
  ];
  return counts.flatMap(([count, forms]) => (count > 0 ? countOf(count, forms) : []));
}
