// What a link or a deep link asks for. An empty link means the page's own address; an unreadable one yields nothing.
import { isWebAddress, publicAppBase } from "./appLinks.ts";
import {
  CONVERSATION_PARAMETERS,
  decodeSegment,
  MESSAGE_PARAMETERS,
  type MessageLinkTarget,
  parseMessageLink,
  splitTrailingPunctuation,
} from "./messageLinksRules.ts";

/**
 * URL.parse returns null where the constructor would throw. No base is given, so a relative link
 * such as "/call/1" yields undefined.
 */
export function parseLinkUrl(link = ""): URL | undefined {
  return URL.parse(link || pageAddress()) ?? undefined;
}

/** In a "velmo:" link the host is the first segment. */
export function linkPathSegments(link = ""): string[] {
  // The segments are still percent-encoded here, unlike those of urlPathSegments; segmentAfter
  // decodes the one it returns.
  return encodedSegments(parseLinkUrl(link));
}

export function urlPathSegments(url: URL): string[] {
  // Splitting comes before decoding, so "a%2Fb/c" gives "a/b" and "c", not three segments. A
  // segment for which decodeSegment yields nothing stays encoded.
  return encodedSegments(url).map((segment) => decodeSegment(segment) ?? segment);
}

/** A "velmo:" message link, or a web one on the public address of the app or on this page's origin. */
export function parseAppMessageLink(link = ""): MessageLinkTarget | undefined {
  const { href } = splitTrailingPunctuation(link.trim() || pageAddress());
  const url = URL.parse(href);
  if (url?.protocol === "velmo:") return parseMessageLink(href);
  if (!url || !isWebAddress(url)) return undefined;
  // Either address may be empty. It then parses to null, and the resulting undefined equals no
  // origin.
  const isOurs = [publicAppBase(), pageAddress()].some((own) => URL.parse(own)?.origin === url.origin);
  return isOurs ? parseMessageLinkUrl(url) : undefined;
}

/**
 * Goes from the full message link to a lone parameter and then to the path. With ||, an empty
 * result at one step moves on to the next.
 */
export function readConversationIdFromUrl(link = ""): string {
  return (
    parseAppMessageLink(link)?.conversationId ||
    firstParameter(parseLinkUrl(link), ["conversation"]) ||
    segmentAfterFirst(link, "conversation")
  );
}

export function readMessageIdFromUrl(link = ""): string {
  // Has no fallback to the path: a message id there counts only when parseAppMessageLink accepts
  // the link.
  return parseAppMessageLink(link)?.messageId ?? firstParameter(parseLinkUrl(link), MESSAGE_PARAMETERS) ?? "";
}

export function readInviteCodeFromUrl(link = ""): string {
  // In the path, "invite" must come first: "/invite/ab12" gives "AB12", while "/x/invite/ab12"
  // gives "".
  const code =
    firstParameter(parseLinkUrl(link), ["invite", "invite_code", "code"]) || segmentAfterFirst(link, "invite");
  return code.toUpperCase();
}

/** People paste the whole invitation link as often as the code. */
export function normalizeInviteCode(text: string): string {
  const trimmed = text.trim();
  // Blank text has to stop here, because an empty link would make the reader take the page's own
  // address. A plain "ab12" does not parse as a URL, so it ends up as "AB12" through the second
  // branch.
  return trimmed && (readInviteCodeFromUrl(trimmed) || trimmed.toUpperCase());
}

/**
 * The marker may stand anywhere in the path, because conferenceJoinUrl appends it to a base that
 * can have a path of its own: "/app/conference/t1" gives "t1".
 */
export function readConferenceTokenFromUrl(link = ""): string {
  return firstParameter(parseLinkUrl(link), ["conference", "conference_token"]) || segmentAfter(link, "conference");
}

/**
 * Reads what callDeepLink builds: there "call" is the host, which counts as the first segment, and
 * the id follows it.
 */
export function readCallIdFromUrl(link = ""): string {
  return firstParameter(parseLinkUrl(link), ["call", "callId"]) || segmentAfter(link, "call");
}

function parseMessageLinkUrl(url: URL): MessageLinkTarget | undefined {
  const segments = urlPathSegments(url);
  // Dropped so that the conversation marker comes first: "/open/chats/c1/messages/m1" then gives
  // c1 and m1.
  if (segments[0] === "open") segments.shift();
  const messageAt = segments.findIndex((segment) => /^messages?$/.test(segment));
  const conversationInPath = /^(conversation|chat)s?$/.test(segments[0] ?? "") ? segments[1] : undefined;
  const messageInPath = messageAt >= 0 ? segments[messageAt + 1] : undefined;
  // Parameters win over the path. With ??, one that is present but empty still wins, and the link
  // then counts as unreadable.
  const conversationId = firstParameter(url, CONVERSATION_PARAMETERS) ?? conversationInPath?.trim();
  const messageId = firstParameter(url, MESSAGE_PARAMETERS) ?? messageInPath?.trim();
  if (!conversationId || !messageId) return undefined;

  const discussionId = firstParameter(url, ["discussionId"]);
  // Without a discussion, a comment id is dropped, the same rule that setCommentParameters follows
  // when it builds a link.
  if (!discussionId) return { conversationId, messageId };
  return { conversationId, messageId, discussionId, commentId: firstParameter(url, ["commentId"]) || undefined };
}

function pageAddress(): string {
  return globalThis.location?.href ?? "";
}

function encodedSegments(url: URL | undefined): string[] {
  if (!url) return [];
  // The filter removes the empty host entry of a web link and the gaps that extra slashes leave:
  // "/a//b/" gives "a" and "b".
  return [url.protocol === "velmo:" ? url.host : "", ...url.pathname.split("/")].filter(Boolean);
}

/** The first one that is present wins, even when it is empty. */
function firstParameter(url: URL | undefined, names: readonly string[]): string | undefined {
  const present = names.find((name) => url?.searchParams.has(name));
  // Undefined means that no name is present, and "" that the parameter is there but blank; callers
  // that use ?? depend on the difference.
  return present && url?.searchParams.get(present)?.trim();
}

function segmentAfter(link: string, marker: string): string {
  const segments = linkPathSegments(link);
  // The first match counts, so "/call/call/x" gives "call".
  const index = segments.indexOf(marker);
  return index < 0 ? "" : (decodeSegment(segments[index + 1])?.trim() ?? "");
}

function segmentAfterFirst(link: string, marker: string): string {
  return linkPathSegments(link)[0] === marker ? segmentAfter(link, marker) : "";
}
