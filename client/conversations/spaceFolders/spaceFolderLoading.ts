import { apiListSpaceFolders } from "../../core/endpoints/spaceFolders.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { hasServiceState } from "../display/serviceChats.ts";
import { conversationList, findSpace, isSuspended, spaceList } from "../list/conversationList.ts";
import { listLoads } from "../list/listLoading.ts";
import { type FailureRecord, isUnanswered, isWithinRetryAfter, toFailureRecord } from "../loadFailure.ts";
import { toChatFolder } from "../folders/personalFolders.ts";
import { queuedChatIds, type SpaceChatFolder, storeSpaceFolders } from "./spaceFolders.ts";

interface SpaceLoad {
  /** Rises with every change that a request under way may have missed: that request is then made again. */
  revision: number;
  loadedAt: number;
  failure: FailureRecord | null;
  flight?: Promise<void>;
}

const CURRENT_FOR_MS = 60_000;
const SPACES_AT_ONCE = 4;

const spaceLoads = defineResource("spaceFolderLoads", "account", () => new Map<string, SpaceLoad>());

/** Kept out of every later answer, which may come from a cache. */
export const deletedFolderIds = defineResource("deletedSpaceFolders", "account", () => new Set<string>());

export function loadOf(app: AppRuntime, spaceId: string): SpaceLoad {
  const loads = app.resource(spaceLoads);
  const load = loads.get(spaceId) ?? { revision: 0, loadedAt: 0, failure: null };
  loads.set(spaceId, load);
  return load;
}

/** One request for a space at a time. Never fails: what is held stays. */
export function loadSpaceFolderList(app: AppRuntime, spaceId: string, fresh = false): Promise<void> {
  const load = loadOf(app, spaceId);
  if (fresh) load.revision++;
  return (load.flight ??= readFolders(app, spaceId, fresh).finally(() => delete load.flight));
}

/** Without `force`, leaves out the spaces that have been read within a minute. */
export async function refreshAllSpaceFolders(app: AppRuntime, force = false): Promise<void> {
  const due = app
    .slice(spaceList)
    .get()
    .spaces.filter((space) => {
      const { failure, loadedAt } = loadOf(app, space.id);
      if (isSuspended(space)) return false;
      // A reconnection shows that the network is back.
      if (isWithinRetryAfter(failure, Date.now())) return force && isUnanswered(failure);
      return force || Date.now() - loadedAt >= CURRENT_FOR_MS;
    })
    .values();
  async function takeTurns() {
    for (const { id } of due) await loadSpaceFolderList(app, id, force);
  }
  await Promise.all(Array.from({ length: SPACES_AT_ONCE }, takeTurns));
}

/** Events keep a listed chat more current than a folder's copy is; they tell nothing of links. */
export function mergeFolderConversations(
  app: AppRuntime,
  entries: readonly SpaceFolder[],
  upsert: (chat: ConversationSummary) => void,
): void {
  for (const chat of entries.flatMap(({ conversations }) => conversations ?? [])) {
    if (chat.space_link_id || !app.slice(conversationList).get().byId.has(chat.id)) upsert(chat);
  }
}

async function readFolders(app: AppRuntime, spaceId: string, fresh: boolean): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const load = loadOf(app, spaceId);
  const { revision } = load;
  const upsertAnswer = app.do.conversations.expectConversation();
  const reply = await apiListSpaceFolders(login.accessToken, spaceId, { fresh }).catch((error: unknown) => {
    load.failure = toFailureRecord(error, Date.now());
  });
  // The list's own copies come first.
  await app.resource(listLoads).flight?.done;
  if (load !== loadOf(app, spaceId)) return;
  if (revision !== load.revision || !login.isCurrent()) return readFolders(app, spaceId, true);
  if (!reply) return;
  // The folders of a space that the user has just joined are read again once the space itself is known.
  const isKnown = findSpace(app, spaceId);
  Object.assign(load, { failure: null, loadedAt: isKnown ? Date.now() : 0 });
  if (isKnown) applySpaceFolders(app, spaceId, reply.folders ?? [], upsertAnswer);
}

function applySpaceFolders(
  app: AppRuntime,
  spaceId: string,
  answered: readonly SpaceFolder[],
  upsert: (chat: ConversationSummary) => void,
) {
  const entries = [...new Map(answered.map((entry) => [entry.folder.id, entry])).values()].filter(
    ({ folder }) => folder.id.trim() && !app.resource(deletedFolderIds).has(folder.id),
  );
  // Sorted, so that an answer without news gives the same list.
  storeSpaceFolders(app, (held) =>
    [
      ...held.filter((folder) => folder.spaceId !== spaceId),
      ...entries.map((entry) => ({ ...toSpaceChatFolder(entry), spaceId })),
    ].sort((a, b) => a.spaceId.localeCompare(b.spaceId)),
  );
  const queued = entries.flatMap(({ conversations }) => conversations?.filter(hasServiceState) ?? []);
  app.resource(queuedChatIds).set(
    spaceId,
    queued.map(({ id }) => id),
  );
  mergeFolderConversations(app, entries, upsert);
}

export function toSpaceChatFolder(entry: SpaceFolder): SpaceChatFolder {
  const { folder, conversations, capabilities } = entry;
  return {
    ...toChatFolder({ folder, conversations: conversations?.filter((chat) => !hasServiceState(chat)) }),
    spaceId: folder.space_id,
    hiddenFromAllChats: Boolean(folder.hidden_from_all_chats),
    isServiceManaged: Boolean(capabilities?.service_managed),
  };
}
