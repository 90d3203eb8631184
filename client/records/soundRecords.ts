import { isRecord } from "../../shared/untrusted.ts";
import type { ConversationSummary } from "./conversation.ts";
import type { JsonRecord } from "./json.ts";
import { type Attachment, isHeavyPicture, isMessage, type Message, type MessageStream } from "./message.ts";
import type { Poll, PollVoter } from "./poll.ts";
import type { AvailabilityStatus, PeerStatus } from "./status.ts";

/** Gives the value itself, a mended copy of it, or undefined when nothing of it can be used. */
type Check = (value: unknown) => unknown;
type Fields = Record<string, Check>;

const text: Check = (value) => (typeof value === "string" ? value : undefined);
const texts = (names: string) => all(names, text);
const numbers = (names: string) => all(names, (value) => (Number.isFinite(value) ? value : undefined));
const fileKind: Check = (value) => (value === "image" || value === "video" ? value : "file");
const labelled = "message_id content_kind body sticker_title gif_title voice_label";

const attachment = recordOf(
  {
    ...texts("id filename mime_type url thumbnail_url playback_url"),
    kind: fileKind,
    ...numbers("size_bytes width height"),
    preview: recordOf({}),
  },
  "id",
  "filename mime_type url",
);
const parts = listOf(recordOf({ ...texts("type text"), data: recordOf({}) }, "type"));
const preview = recordOf(texts(`${labelled} sender_id sender_label`));
const person = recordOf(texts("user_id display_name avatar_url"), "user_id");
const poll = recordOf(
  {
    ...texts("question explanation"),
    ...numbers("total_voters"),
    options: listOf(recordOf({ ...texts("id text"), ...numbers("voter_count") }, "id", "text")),
    selected_option_ids: listOf(text),
  },
  "options",
  "question",
);

const message = recordOf(
  {
    ...texts(
      "client_request_id edited_at sender_id sender_label sender_avatar_url sender_external_provider content_kind " +
        "body transcript_text transcript_error_message reply_to_message_id delivery_status",
    ),
    ...numbers("read_by_count read_recipient_count view_count"),
    ...all("read_by_user_ids read_recipient_user_ids", listOf(text)),
    ...all("reply_preview forward_preview", preview),
    ...all("discussion capabilities metadata", recordOf({})),
    poll,
    parts,
    display_author: recordOf(texts("label")),
    mentions: listOf(recordOf({ ...texts("user_id label"), ...numbers("start end") }, "user_id start end", "label")),
    reactions: listOf(recordOf({ emoji: text, ...numbers("count"), users: listOf(person) }, "emoji count")),
    attachments: listOf((value) => withoutHeavyPicture(attachment(value) as Attachment | undefined)),
    sticker: recordOf(texts("id title emoji asset_url preview_url format")),
    gif: recordOf({ ...texts("title url preview_url mime_type"), ...numbers("width height") }, "url"),
    voice: recordOf({ ...texts("url mime_type"), ...numbers("duration_ms") }),
  },
  "",
  "body sender_id",
);

const stream = recordOf({ parts, ...texts("accumulated_content sender_user_id") }, "", "sender_user_id");

const conversation = recordOf({
  ...texts(
    "title subtitle avatar_url space_title peer_display_name peer_phone_hint last_activity_at read_at last_message_id " +
      "peer_user_id owner_user_id space_id space_avatar_url open_conversation_id external_provider role status " +
      "last_message_at last_message_preview last_message_sender_label last_message_sender_avatar_url",
  ),
  ...numbers("member_count unread_count unread_mentions_count unseen_reaction_count"),
  latest_unseen_reaction: recordOf(texts("emoji actor_display_name")),
  pinned_messages: listOf(recordOf(texts(`${labelled} image_thumbnail_url`), "message_id")),
  pin_state: listOf(recordOf(texts("scope_type pinned_at"), "scope_type")),
});

const status = recordOf(texts("kind message starts_at expires_at time_zone"));

// Records that others wrote are mended where they enter, so that the types can be trusted inside. A field of the
// wrong kind is left out; unknown fields stay, and a sound record is given back as the same object.

export function soundMessage(value: Message): Message {
  return isMessage(value) ? (message(value) as Message) : value;
}

/** Leaves out what is no message at all. */
export function soundMessages(list: unknown): Message[] {
  return Array.isArray(list) ? list.filter(isMessage).map(soundMessage) : [];
}

export function soundPoll(value: unknown): Poll | undefined {
  return poll(value) as Poll | undefined;
}

export function soundVoters(list: unknown): PollVoter[] {
  return (listOf(person)(list) ?? []) as PollVoter[];
}

export function soundStream(value: MessageStream): MessageStream {
  return stream(value) as MessageStream;
}

export function soundConversation(value: ConversationSummary): ConversationSummary {
  return (conversation(value) ?? value) as ConversationSummary;
}

export function soundStatus<Status extends Partial<AvailabilityStatus> | undefined>(value: Status): Status {
  return status(value) as Status;
}

export function soundStatuses(list: unknown): PeerStatus[] {
  return (listOf(status)(list) ?? []) as PeerStatus[];
}

function withoutHeavyPicture(file: Attachment | undefined): Attachment | undefined {
  const isHeavy = file?.kind === "image" && !file.thumbnail_url && isHeavyPicture(file);
  return isHeavy ? { ...file, kind: "file" } : file;
}

function all(names: string, check: Check): Fields {
  return Object.fromEntries(names.split(" ").map((name) => [name, check]));
}

function listOf(check: Check): Check {
  return (value) => {
    if (!Array.isArray(value)) return undefined;
    const items = value.map(check);
    const isSound = items.every((item, index) => item !== undefined && item === value[index]);
    return isSound ? value : items.filter((item) => item !== undefined);
  };
}

/** Without a `required` field the record is of no use; an `emptied` one that is missing becomes the empty text. */
function recordOf(fields: Fields, required = "", emptied = ""): Check {
  const checks = Object.entries(fields).map(([name, check]) => {
    const isAmong = (names: string) => names.split(" ").includes(name);
    return { name, check, isRequired: isAmong(required), fallback: isAmong(emptied) ? "" : undefined };
  });
  return (value) => {
    if (!isRecord(value)) return undefined;
    let mended: JsonRecord = value;
    for (const { name, check, isRequired, fallback } of checks) {
      const sound = check(value[name]) ?? fallback;
      if (sound === undefined && isRequired) return undefined;
      // In an update, null clears what is held.
      if (sound !== (value[name] ?? undefined)) mended = { ...mended, [name]: sound };
    }
    return mended;
  };
}
