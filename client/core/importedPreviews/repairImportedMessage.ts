import type { Message } from "../../records/message.ts";
import { type ImportedMediaPreviewGuard, importedPreviewGuard } from "./ImportedMediaPreviewGuard.ts";

/** The page size for reading one message anew. */
export const IMPORTED_REPAIR_FETCH_LIMIT = 2;

export interface RepairSteps {
  guard?: ImportedMediaPreviewGuard;
  isActive(): boolean;
  /** Must hand on the very objects that the history read gave: their versions hang on their identity. */
  fetch(): Promise<{ messages?: Message[] }>;
  persist(fresh: Message, isCurrent: () => boolean): Promise<unknown>;
  publish(fresh: Message): void;
}

/** Replaces a cached imported message by the server's version. Tells whether that changed anything. */
export async function repairImportedMessage(cached: Message, steps: RepairSteps): Promise<boolean> {
  const { guard = importedPreviewGuard } = steps;
  if (!steps.isActive()) return false;
  const { messages } = await steps.fetch();
  const fresh = messages?.find(
    ({ id, conversation_id }) => id === cached.id && conversation_id === cached.conversation_id,
  );
  if (!fresh) return false;

  const version = guard.historyVersion(fresh);
  const isCurrent = () => steps.isActive() && guard.isCurrentVersion(fresh, version);
  if (!isCurrent() || JSON.stringify(fresh.attachments) === JSON.stringify(cached.attachments)) return false;
  await steps.persist(fresh, isCurrent);
  if (!isCurrent()) return false;
  steps.publish(fresh);
  return true;
}
