import { findSpace } from "../../conversations/list/conversationList.ts";
import { isWithinRetryAfter, toFailureRecord, type FailureRecord } from "../../conversations/loadFailure.ts";
import { storeQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { loadSpaceFolderList } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { apiListServiceRequests } from "../../core/endpoints/serviceChats.ts";
import { apiListServiceQueues } from "../../core/endpoints/serviceQueues.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { KeyedDebounce } from "../../core/scheduling/KeyedDebounce.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { applyServiceState, openServiceChat, serviceActions, storeRequests, workedChat } from "./serviceState.ts";

interface QueueLoad {
  loadedAt: number;
  failure: FailureRecord | null;
  flight?: Promise<void>;
}

const CURRENT_FOR_MS = 60_000;
const SPACES_AT_ONCE = 4;
/** A message and the change that it makes come as two events. */
const GATHER_MS = 150;

const queueLoads = defineResource("serviceQueueLoads", "account", () => new Map<string, QueueLoad>());

const chatLanes = defineResource("serviceChatLanes", "account", (app) => {
  const lanes = new KeyedDebounce(GATHER_MS);
  app.account?.signal.addEventListener("abort", () => lanes.clear());
  return lanes;
});

/** Reads one chat that has changed, and not the lists that hold a thousand others. */
export function refreshServiceChatOnMessage(app: AppRuntime, chatId: string, spaceId: string): void {
  app.resource(chatLanes).request(chatId, async () => {
    const isHeld = workedChat(app, chatId) && (await loadServiceRequests(app, chatId));
    if (!isHeld) await readListsAgain(app, spaceId);
  });
}

/** Tells whether the user still works on the chat. A read that fails for another reason changes nothing. */
export async function loadServiceRequests(app: AppRuntime, chatId: string): Promise<boolean> {
  const login = currentLogin(app);
  if (!login) return true;
  const actions = app.resource(serviceActions);
  const { count } = actions;
  const isOpen = () => openServiceChat(app)?.id === chatId;
  try {
    const { requests = [], state } = await apiListServiceRequests(login.accessToken, chatId);
    if (!login.isCurrent()) return true;
    if (actions.count !== count) return loadServiceRequests(app, chatId);
    applyServiceState(app, chatId, state);
    if (isOpen()) storeRequests(app, chatId, () => requests);
    return true;
  } catch (error) {
    if (!login.isCurrent()) return true;
    if (isOpen()) storeRequests(app, chatId, (held) => held);
    return !hasErrorStatus(error, 403, 404);
  }
}

/** One request for a space at a time. Never fails: what is held stays. */
export function loadSpaceServiceQueues(app: AppRuntime, spaceId: string): Promise<void> {
  const load = loadOf(app, spaceId);
  return (load.flight ??= readQueues(app, spaceId, load).finally(() => delete load.flight));
}

/** For a chat that is opened: a load that was already running may yet fail, and nobody else would ask again. */
export async function loadOpenChatQueues(app: AppRuntime, spaceId: string): Promise<void> {
  const load = loadOf(app, spaceId);
  const { flight } = load;
  await flight;
  if (!flight || load.failure) await loadSpaceServiceQueues(app, spaceId);
}

/** For a change that a load already running may have missed. */
export async function loadServiceQueuesAnew(app: AppRuntime, spaceId: string): Promise<void> {
  await loadOf(app, spaceId).flight;
  await loadSpaceServiceQueues(app, spaceId);
}

/** Of the spaces that have queues, those that have not been read within a minute. */
export async function loadAllServiceQueues(app: AppRuntime): Promise<void> {
  const managed = app
    .slice(spaceFolders)
    .get()
    .folders.filter((folder) => folder.isServiceManaged);
  const due = [...new Set(managed.map(({ spaceId }) => spaceId))].filter((spaceId) => {
    const { loadedAt, failure } = loadOf(app, spaceId);
    return (
      findSpace(app, spaceId) && Date.now() - loadedAt >= CURRENT_FOR_MS && !isWithinRetryAfter(failure, Date.now())
    );
  });
  const turns = due.values();
  async function takeTurns() {
    for (const spaceId of turns) await loadSpaceServiceQueues(app, spaceId);
  }
  await Promise.all(Array.from({ length: SPACES_AT_ONCE }, takeTurns));
}

async function readQueues(app: AppRuntime, spaceId: string, load: QueueLoad): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  try {
    const { queues = [] } = await apiListServiceQueues(login.accessToken, spaceId);
    if (!login.isCurrent()) return;
    Object.assign(load, { failure: null, loadedAt: Date.now() });
    storeQueues(app, spaceId, queues);
  } catch (error) {
    load.failure = toFailureRecord(error, Date.now());
  }
}

function loadOf(app: AppRuntime, spaceId: string): QueueLoad {
  const loads = app.resource(queueLoads);
  const load = loads.get(spaceId) ?? { loadedAt: 0, failure: null };
  loads.set(spaceId, load);
  return load;
}

/** The chat has just come to this user, or has left them: then it must not stay open. */
async function readListsAgain(app: AppRuntime, spaceId: string): Promise<void> {
  await loadSpaceFolderList(app, spaceId, true);
  await app.do.listLoading.refreshConversationListAnew({ fresh: true, preserveActiveConversation: false });
}
