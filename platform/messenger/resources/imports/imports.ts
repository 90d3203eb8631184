/*
 * Registers the routes of a Telegram import and keeps its jobs. An upload is analysed into a
 * preview; confirming fixes the choice of authors and topics and starts the run in the background,
 * and the client follows it by asking for the job. A preview can be cancelled instead, and a
 * completed import rolled back for five days. The status in the job's record decides which step is
 * allowed, and the record is changed in place, so lookups and lists show the current state. The
 * archive is dropped when a job completes, fails or is cancelled.
 */
import { randomUUID } from "node:crypto";
import type {
  ImportAuthorMapping,
  ImportTopicMapping,
  TelegramImportJob,
} from "../../../../client/records/chatImport.ts";
import { canSend, isGroup, requireRight, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredFile } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { visibleFolder } from "../spaceFolders/storedFolders.ts";
import { callerSpace } from "../spaces/spaceRules.ts";
import { openExportArchive, type ExportArchive } from "./exportArchive.ts";
import { deliverImport, rollBackImport } from "./importDelivery.ts";
import { messageKey, NO_COUNTS, prepareImport } from "./importRun.ts";
import { dropArchive, knownMessages, storedImports, type StoredImport } from "./storedImport.ts";

const DAY = 86_400_000;
/**
 * 432,000,000 ms, counted from completion, not from the upload.
 */
const ROLLBACK_MS = 5 * DAY;
const BASE = "/v1/imports/telegram";

/** Brings the past of a chat along from elsewhere: analysed first, then imported in the background. */
export function imports(messenger: Messenger): void {
  const { organisation } = messenger;
  const jobs = storedImports(messenger);

  // Nobody goes on with what the last run was in the middle of.
  for (const job of jobs.values()) {
    // The archive is dropped here as well, so the user has to upload it again.
    if (job.record.status === "running") fail(job, "Сервер был перезапущен. Загрузите архив ещё раз.");
  }

  // An unknown id and somebody else's job get the same answer, so the reply does not reveal which
  // ids exist.
  function ownJob({ user, param }: SignedRequest): StoredImport {
    const job = jobs.get(param("id"));
    if (job?.ownerId === user.id) return job;
    throw new Refusal(404, "import_not_found", "Импорт не найден.");
  }

  function fail(job: StoredImport, text: string): void {
    Object.assign(job.record, { status: "failed", errors: [text], updated_at: timeText(Date.now()) });
    dropArchive(messenger, job);
    messenger.changed();
  }

  /** Checked anew with every step: rights may have gone since the last. */
  function requireTarget(request: SignedRequest, target: TelegramImportJob): void {
    if (target.mode === "forum") {
      const space = callerSpace(organisation, request, target.target_space_id);
      visibleFolder(space, target.target_space_folder_id ?? "", request.user);
      return;
    }
    const seat = seatIn(organisation, target.target_conversation_id ?? "", request.user.id);
    // The check of canSend has to come first, as the seat's conversation is read after it.
    // Channels and chats with a discussion are refused even to those who may write there.
    requireRight(canSend(seat) && seat.conversation.type !== "channel" && !seat.conversation.discussion);
  }

  /** Whoever an author is said to be has to belong to the place. */
  function requireMember({ record }: StoredImport, userId: string): void {
    const space = organisation.spaces.get(record.target_space_id ?? "");
    const chat = organisation.conversations.get(record.target_conversation_id ?? "");
    // An empty id passes, since it means a sender without an account. For a forum the roles of the
    // space decide, otherwise the members of the chat; if neither is found, any id is refused.
    if (userId && !(space?.roles ?? chat?.members)?.has(userId)) {
      throw new Refusal(400, "invalid_author", "Автор больше не участник. Выберите другого.");
    }
  }

  // A topic may only go to a group inside the chosen folder where the caller can write. Being able
  // to write to a chat elsewhere is not enough.
  function requireFolderChat({ record }: StoredImport, { user }: SignedRequest, chatId: string): void {
    const folder = organisation.spaces
      .get(record.target_space_id ?? "")
      ?.folders.find(({ id }) => id === record.target_space_folder_id);
    const seat = folder?.conversationIds.includes(chatId) ? seatIn(organisation, chatId, user.id) : undefined;
    if (!seat || !isGroup(seat.conversation) || !canSend(seat)) {
      throw new Refusal(400, "invalid_topic", "В выбранный чат импортировать нельзя. Выберите другой.");
    }
  }

  async function run(job: StoredImport): Promise<void> {
    try {
      // Reading takes long and changes no chat. Once it is done nothing is awaited any more up to
      // the completed status, so no other request is handled between these steps.
      deliverImport(messenger, job, await prepareImport(messenger, job));
      const now = timeText(Date.now());
      Object.assign(job.record, { status: "completed", updated_at: now, completed_at: now });
      dropArchive(messenger, job);
      messenger.changed();
    } catch (error) {
      // On shutdown the record stays at running; the loop at the next start turns it into a
      // failure.
      if (messenger.closing.aborted) return;
      console.warn("An import failed", error);
      // These counts rose during reading though nothing arrived. If reading broke after 650 new
      // messages, the record would otherwise claim 650 imported ones.
      job.record.counts = { ...job.record.counts, imported_messages: 0, restored_messages: 0, backfilled_media: 0 };
      // A refusal carries a sentence meant for the user; other errors go to the log and are shown
      // as a damaged archive.
      fail(job, error instanceof Refusal ? error.message : "Архив поврежден. Упакуйте экспорт ещё раз.");
    }
  }

  messenger.uploadRoute(`POST ${BASE}/preview`, async (request) => {
    const { user, body } = request;
    const [archive] = body.storedFiles;
    if (!archive) throw new Refusal(400, "file_required", "Выберите ZIP-архив.");
    const record = newRecord(user.id, body);
    // Rights are checked before the archive is opened, so a caller without them costs no analysis.
    requireTarget(request, record);
    const opened = await openExportArchive(messenger.files.pathOf(archive), archive.size);
    try {
      describe(messenger, record, opened);
    } finally {
      opened.close();
    }
    for (const job of jobs.values()) {
      // Old previews of all users are cleared whenever a new one succeeds: one made 25 hours ago
      // goes with its archive, one made 23 hours ago stays.
      const isForgotten = job.record.status === "preview" && Date.parse(job.record.created_at) < Date.now() - DAY;
      if (!isForgotten) continue;
      job.record.status = "canceled";
      dropArchive(messenger, job);
    }
    // Added last, so a refused upload leaves no job.
    jobs.set(record.id, newJob(record, user.id, archive));
    return record;
  });

  messenger.route(`GET ${BASE}`, ({ user, query }) => {
    const chatId = query.get("target_conversation_id") ?? "";
    // Offers what can still be rolled back in this chat. A job without a completion time yields
    // NaN, which fails the comparison and keeps it out. The map keeps the order of creation, so
    // reversing puts the newest first.
    const isOffered = ({ record, ownerId, messages }: StoredImport) =>
      ownerId === user.id &&
      record.status === "completed" &&
      Date.parse(record.completed_at ?? "") > Date.now() - ROLLBACK_MS &&
      messages.has(chatId);
    return {
      imports: [...jobs.values()]
        .filter(isOffered)
        .map(({ record }) => record)
        .reverse(),
    };
  });

  messenger.route(`GET ${BASE}/:id`, (request) => ownJob(request).record);

  messenger.route(`POST ${BASE}/:id/confirm`, (request) => {
    const job = ownJob(request);
    const { record } = job;
    // Nothing is awaited before the status changes below, so a second confirm meets running and
    // cannot start the import twice.
    if (record.status !== "preview") throw new Refusal(409, "already_started", "Этот импорт уже начат.");
    requireTarget(request, record);
    const authors = request.body.records("authors");
    const topics = request.body.records("topics");
    // The lists start from the stored record, so entries in the request for authors or topics that
    // the preview did not find have no effect.
    const chosenAuthors = record.authors?.map((author) => chosenAuthor(author, authors));
    const chosenTopics = record.topics?.map((topic) => chosenTopic(topic, topics));
    // All checks come before the record is changed: a refused choice leaves the preview as it was,
    // ready for another try.
    for (const { mapped_user_id: id = "" } of chosenAuthors ?? []) requireMember(job, id);
    for (const { target_conversation_id: id } of chosenTopics ?? []) if (id) requireFolderChat(job, request, id);
    // The preview has counted them already.
    const counts = { ...record.counts, duplicate_messages: 0 };
    Object.assign(record, { authors: chosenAuthors, topics: chosenTopics, counts, status: "running" });
    // Not awaited, so the answer goes out with the status running; run handles its own failures.
    void run(job);
    return record;
  });

  messenger.route(`POST ${BASE}/:id/cancel`, (request) => {
    const job = ownJob(request);
    // A running import cannot be stopped this way, only rolled back once it has completed.
    if (job.record.status !== "preview") throw new Refusal(409, "already_started", "Этот импорт уже начат.");
    job.record.status = "canceled";
    dropArchive(messenger, job);
    return job.record;
  });

  messenger.route(`POST ${BASE}/:id/rollback`, (request) => {
    const job = ownJob(request);
    // The exact opposite of the time limit in the list: at precisely five days an import is
    // neither offered nor accepted.
    if (job.record.status !== "completed" || Date.parse(job.record.completed_at ?? "") <= Date.now() - ROLLBACK_MS) {
      throw new Refusal(409, "rollback_unavailable", "Откатить можно импорт за последние 5 дней.");
    }
    rollBackImport(messenger, job, request.body.flag("cleanup_empty_import_chats"));
    // Set after the rollback, so if that throws the import still counts as completed and can be
    // tried again.
    job.record.status = "rolled_back";
    return job.record;
  });
}

/**
 * A chat id in the form decides the mode: if it is there, space and folder are ignored; if it is
 * empty, the import is taken as a forum.
 */
function newRecord(userId: string, body: RequestBody): TelegramImportJob {
  const conversationId = body.text("target_conversation_id");
  return {
    id: randomUUID(),
    owner_user_id: userId,
    ...(conversationId
      ? { mode: "conversation", target_conversation_id: conversationId }
      : {
          mode: "forum",
          target_space_id: body.text("target_space_id"),
          target_space_folder_id: body.text("target_space_folder_id"),
        }),
    status: "preview",
    counts: { ...NO_COUNTS },
    created_at: timeText(Date.now()),
  };
}

function newJob(record: TelegramImportJob, ownerId: string, archive: StoredFile): StoredImport {
  return { record, ownerId, archive, messages: new Map(), createdChatIds: [] };
}

/** What the archive holds, and where it would go unless the user says otherwise. */
function describe(messenger: Messenger, record: TelegramImportJob, { chat, find }: ExportArchive): void {
  const { organisation } = messenger;
  const folder = organisation.spaces
    .get(record.target_space_id ?? "")
    ?.folders.find(({ id }) => id === record.target_space_folder_id);
  // A plain import looks for earlier messages in its one chat, a forum in all chats of the folder.
  const chatIds = folder?.conversationIds ?? [record.target_conversation_id ?? ""];
  const earlierChat = (message: (typeof chat.messages)[number]) =>
    chatIds.find((id) => {
      const known = knownMessages(messenger, id).get(messageKey(chat.id, message));
      // Messages rolled back do not count as duplicates, because a run would restore them.
      return known && !known.isRolledBack;
    });
  // An author who changed names is listed once, with the name on the latest message.
  const names = new Map(chat.messages.map(({ authorId, authorName }) => [authorId, authorName]));
  record.authors = [...names].map(([id, display_name]) => ({
    provider_chat_id: chat.id,
    provider_user_id: id,
    display_name,
    mapping_kind: "auto_create_shadow",
  }));
  if (record.mode === "forum") {
    record.topics = [...Map.groupBy(chat.messages, ({ topicId }) => topicId)].map(([topicId, messages]) => {
      // The first message already present in some chat decides for its whole topic, so importing a
      // forum again proposes the chats its topics went to before.
      const target = messages.map(earlierChat).find(Boolean);
      return {
        provider_chat_id: chat.id,
        provider_thread_id: topicId,
        title: chat.topics.get(topicId) ?? chat.title,
        weak_identity: topicId === "",
        target_conversation_id: target,
        mapping_kind: target ? "existing_chat" : "create_standard",
      };
    });
  }
  // A file counts as media only if the archive really holds it. The counts not named here stay at
  // zero until the run.
  Object.assign(record.counts, {
    chats: 1,
    topics: record.topics?.length ?? 0,
    authors: names.size,
    messages: chat.messages.length,
    media: chat.messages.filter(({ filePath }) => filePath && find(filePath)).length,
    duplicate_messages: chat.messages.filter(earlierChat).length,
  });
}

function chosenAuthor(author: ImportAuthorMapping, choices: readonly RequestBody[]): ImportAuthorMapping {
  const choice = choices.find((one) => one.text("provider_user_id") === author.provider_user_id);
  const userId = choice?.text("mapped_user_id") ?? "";
  return { ...author, mapped_user_id: userId, mapping_kind: userId ? "existing_user" : "auto_create_shadow" };
}

/**
 * The request replaces the preview's proposal altogether: a topic left out of it gets a new
 * standard chat even if the preview had named an existing one. A chat id outweighs the wish for a
 * public chat, and a kind other than create_public means standard.
 */
function chosenTopic(topic: ImportTopicMapping, choices: readonly RequestBody[]): ImportTopicMapping {
  const choice = choices.find((one) => one.text("provider_thread_id") === topic.provider_thread_id);
  const chatId = choice?.text("target_conversation_id") ?? "";
  const created = choice?.text("mapping_kind") === "create_public" ? "create_public" : "create_standard";
  return { ...topic, target_conversation_id: chatId, mapping_kind: chatId ? "existing_chat" : created };
}
