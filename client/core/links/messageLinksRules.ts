/** With a discussion, the conversation and the message are the channel and its post. */
export interface MessageLinkTarget {
  conversationId: string;
  messageId: string;
  discussionId?: string;
  commentId?: string;
}

export interface MessageLinkMatch extends MessageLinkTarget {
  href: string;
  start: number;
  /** Exclusive. */
  end: number;
}

export const CONVERSATION_PARAMETERS = ["conversation", "conversationId", "conversation_id"];
export const MESSAGE_PARAMETERS = ["message", "messageId", "message_id"];

const SCHEME_PREFIX = "velmo://";
const QUERY_FORM = /^velmo:\/\/conversation\/([^/?#\s]+)\?(?:message|messageId|message_id)=([^&#\s]+)$/;
const PATH_FORM = /^velmo:\/\/(?:open\/)?(?:conversation|chat)s?\/([^/?#\s]+)\/messages?\/([^/?#\s]+)$/;
const ID_PATTERN = /^\w[\w.:-]{0,127}$/;
const TRAILING_PUNCTUATION = ".,!?;:)]}»”’…";

/** Reads a "velmo:" link that fills the whole text. */
export function parseMessageLink(text: string): MessageLinkTarget | undefined {
  const match = QUERY_FORM.exec(text) ?? PATH_FORM.exec(text);
  if (!match) return parseMessageLinkQuery(text);
  const conversationId = decodeSegment(match[1]);
  const messageId = decodeSegment(match[2]);
  return isId(conversationId) && isId(messageId) ? { conversationId, messageId } : undefined;
}

export function findMessageLinks(text: string): MessageLinkMatch[] {
  const found: MessageLinkMatch[] = [];
  // No link is longer, and a text of nothing but prefixes would be read to its end from each of them.
  const candidate = /[^\s<>"']{0,700}/y;
  for (let start = text.indexOf(SCHEME_PREFIX); start >= 0;) {
    candidate.lastIndex = start;
    const { href } = splitTrailingPunctuation(candidate.exec(text)?.[0] ?? "");
    const target = parseMessageLink(href);
    if (target) found.push({ ...target, href, start, end: start + href.length });
    start = text.indexOf(SCHEME_PREFIX, start + (target ? href : SCHEME_PREFIX).length);
  }
  return found;
}

/** Punctuation at the end of a link belongs to the sentence around it. */
export function splitTrailingPunctuation(text: string): { href: string; trailing: string } {
  let end = text.length;
  while (end > 0 && TRAILING_PUNCTUATION.includes(text.charAt(end - 1))) end -= 1;
  return { href: text.slice(0, end), trailing: text.slice(end) };
}

/** Undefined for a missing segment or a malformed escape. */
export function decodeSegment(segment: string | undefined): string | undefined {
  try {
    return segment && decodeURIComponent(segment);
  } catch {
    return undefined;
  }
}

/** The form "velmo://open?…", the only one that can name a comment. */
function parseMessageLinkQuery(text: string): MessageLinkTarget | undefined {
  const url = /\s/.test(text) ? null : URL.parse(text);
  if (url?.protocol !== "velmo:" || url.host !== "open" || url.pathname.length > 1 || url.hash) return undefined;
  const ids: Partial<MessageLinkTarget> = {};
  for (const [name, value] of url.searchParams) {
    const field = fieldOfParameter(name);
    if (!field || field in ids || !isId(value)) return undefined;
    ids[field] = value;
  }
  const { conversationId, messageId } = ids;
  if (!conversationId || !messageId || (ids.commentId && !ids.discussionId)) return undefined;
  return { ...ids, conversationId, messageId };
}

function fieldOfParameter(name: string): keyof MessageLinkTarget | undefined {
  if (CONVERSATION_PARAMETERS.includes(name)) return "conversationId";
  if (MESSAGE_PARAMETERS.includes(name)) return "messageId";
  return name === "discussionId" || name === "commentId" ? name : undefined;
}

function isId(text: string | undefined): text is string {
  return text !== undefined && ID_PATTERN.test(text);
}
