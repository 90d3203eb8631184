import { storedKeys, typedKey } from "../../core/storage/webStorage.ts";
import { countOf, type PluralForms } from "../../look/plural.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import type { ComposerDraft } from "../drafts/composerDraft.ts";
import { draftRepository, draftStore } from "../drafts/draftStore.ts";
import { keptPolls } from "./keptWords.ts";
import { outbox } from "./outbox.ts";

/** How much has not left, as "2 черновика". Chats that are gone for now count as well, and so do other tabs. */
export async function countUnsent(app: AppRuntime): Promise<string[]> {
  const userId = currentUserId(app);
  const drafts = app.resource(draftStore);
  await drafts.flushAll();
  const stored = await app
    .resource(draftRepository)
    .loadUserDrafts(userId)
    .catch(() => []);
  // The text of a message that has failed may stand in the field as well. Voice notes are counted by themselves.
  const isCounted = ({ failedRequestId, mode }: ComposerDraft) => !failedRequestId && mode !== "voice";
  const storedIds = new Set(stored.flatMap(({ id, draft }) => (isCounted(draft) ? id : [])));
  const held = drafts.draftsUnder("").filter(isCounted);
  const elsewhere = ["memo:", "post:", "event:", "form:"].flatMap((kind) => storedKeys(typedKey(userId, kind)));
  const isMissed = (key: string) => !key.startsWith(typedKey(userId, "form:choice:"));
  const counts: [number, PluralForms][] = [
    [app.resource(outbox).size, ["сообщение", "сообщения", "сообщений"]],
    [
      Math.max(storedIds.size, held.length) + keptPolls(userId).length + elsewhere.filter(isMissed).length,
      ["черновик", "черновика", "черновиков"],
    ],
  ];
  return counts.flatMap(([count, forms]) => (count > 0 ? countOf(count, forms) : []));
}
