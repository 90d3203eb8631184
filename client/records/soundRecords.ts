import { isRecord } from "../../shared/untrusted.ts";
import type { JsonRecord } from "./json.ts";
import { isMessage, type Message, type MessageStream } from "./message.ts";

/** Gives the value itself, a mended copy of it, or undefined when nothing of it can be used. */
type Check = (value: unknown) => unknown;

export const text: Check = (value) => (typeof value === "string" ? value : undefined);
export const number: Check = (value) => (Number.isFinite(value) ? value : undefined);
const asItCame: Check = (value) => value;
const textOrRecord: Check = (value) => text(value) ?? record(value);
export const record = recordOf();
export const records = listOf(record);
const people = listOf(recordOf("user_id"));
const message = recordOf("", { body: "", sender_id: "" });
const stream = recordOf("", { sender_user_id: "" });
const availability = recordOf("kind");

// The name of a field tells what it holds, in whatever record it stands: the whole name, or else its last word.
const byLastWord = new Map([
  ...all(
    "id at by url title name username label hint mode type kind code token key reason provider until error host text " +
      "cursor priority description markdown deadline uri email details role body emoji filename question explanation " +
      "subtitle snippet platform summary content last4 status state message scope zone visibility format badge",
    text,
  ),
  ...all("count ms bytes kopecks seconds minutes tokens voters revision generation limit percent", number),
  ...all("ids emails errors warnings tags scopes", listOf(text)),
]);
const byName = new Map([
  ["revision", asItCame],
  // The words of an availability, or a message; a word, or an availability.
  ["message", (value) => text(value) ?? (isMessage(value) ? message(value) : undefined)],
  ["status", (value) => text(value) ?? availability(value)],
  ["availabilityStatus", availability],
  ...all("state next_cursor", textOrRecord),
  ...all("skills participants pending_join_requests", listOf(textOrRecord)),
  ...all("last_message_preview phone presence_generation livekit_identity", text),
  ...all("width height start end media files links unique_links", number),
  // In an update, null clears them.
  ...all(
    "edited_at read_at last_activity_at last_message_at last_message_id join_token current_device_state",
    orNull(text),
  ),
  ["latest_unseen_reaction", orNull(recordOf("emoji"))],
  ...all(
    "payload conversation chat_conversation discussion service_state display_author gif voice sticker reply_preview " +
      "forward_preview preview call_activity user space call conference recording recurrence planning " +
      "current_occurrence next_occurrence session participant attendance request bridge pack",
    record,
  ),
  ...all(
    "conversations calls conferences stickers devices invitations blocks channels groups items results entries " +
      "origins operations reports requests queues rooms bridges connections invites video_backgrounds " +
      "external_identities occurrences sessions unseen_reactions claimed_notifications room_participants commands",
    records,
  ),
  ...all("users matched_users members statuses voters readers endpoints recent_commenters", people),
  ...all("spaces packs", listOf(recordOf("id", { title: "" }))),
  ["messages", listOf(message)],
  ["poll", recordOf("options", { question: "" })],
  ["folder", recordOf("id", { title: "" })],
  ["folders", listOf(recordOf("folder"))],
  ["contacts", listOf(recordOf("contact_user_id"))],
  ["parts", listOf(recordOf("type"))],
  ["mentions", listOf(recordOf("user_id start end", { label: "" }))],
  ["reactions", listOf(recordOf("emoji count"))],
  ["attachments", listOf(recordOf("id", { filename: "", mime_type: "", url: "", size_bytes: 0 }))],
  ["options", listOf(recordOf("id", { text: "" }))],
  ["pinned_messages", listOf(recordOf("message_id"))],
  ["pin_state", listOf(recordOf("scope_type"))],
]);

// Records that others wrote are mended where they enter, so that the types can be trusted inside. A field of the
// wrong kind is left out; unknown fields stay, and a sound record is given back as the same object.

/** For whatever the server sends. */
export function sound<Reply>(reply: Reply): Reply {
  return (record(reply) ?? records(reply) ?? reply) as Reply;
}

export function soundMessage(value: Message): Message {
  return isMessage(value) ? (message(value) as Message) : value;
}

/** Leaves out what is no message at all. */
export function soundMessages(list: unknown): Message[] {
  return Array.isArray(list) ? list.filter(isMessage).map(soundMessage) : [];
}

export function soundStream(value: MessageStream): MessageStream {
  return stream(value) as MessageStream;
}

/** Tells of further names. For a subject whose code loads later, and whose records come only then. */
export function knowFields(names: string, check: Check): void {
  for (const [name] of all(names, check)) byName.set(name, check);
}

function all(names: string, check: Check): [string, Check][] {
  return names.split(" ").map((name) => [name, check]);
}

function checkOf(name: string): Check {
  let check = byName.get(name);
  if (!check) byName.set(name, (check = byLastWord.get(name.slice(name.lastIndexOf("_") + 1)) ?? asItCame));
  return check;
}

function orNull(check: Check): Check {
  return (value) => (value === null ? value : check(value));
}

export function listOf(check: Check): Check {
  return (value) => {
    if (!Array.isArray(value)) return undefined;
    const items = value.map(check);
    const isSound = items.every((item, index) => item !== undefined && item === value[index]);
    return isSound ? value : items.filter((item) => item !== undefined);
  };
}

/** Without a `required` field the record is of no use; what it `lacks` otherwise is put in its place. */
export function recordOf(required = "", lacking: JsonRecord = {}): Check {
  const needed = required ? required.split(" ") : [];
  const fallbacks = Object.entries(lacking);
  return (value) => {
    if (!isRecord(value)) return undefined;
    let mended = value;
    const mend = (name: string, sound: unknown) => {
      if (mended === value) mended = { ...value };
      mended[name] = sound;
    };
    for (const name in value) {
      const field = value[name];
      const sound = checkOf(name)(field);
      if (sound !== field) mend(name, sound);
    }
    const isMissing = (name: string) => (mended[name] ?? undefined) === undefined;
    if (needed.some(isMissing)) return undefined;
    for (const [name, fallback] of fallbacks) if (isMissing(name)) mend(name, fallback);
    return mended;
  };
}
