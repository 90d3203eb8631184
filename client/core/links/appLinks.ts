/*
 * Builds the links that the app hands out: web links to messages and conferences, and "velmo:"
 * deep links. Web links start from publicAppBase and come out empty, or as the bare conference
 * token, when there is no such address. Web and deep links to a comment share
 * setCommentParameters, so both follow the same rule.
 */
import { publicAppUrlOrDefault } from "../config/runtimeConfig.ts";
import { desktopBridgePublicAppUrl } from "../desktop/bridge.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";
import type { MessageLinkTarget } from "./messageLinksRules.ts";

export type CommentTarget = Pick<MessageLinkTarget, "discussionId" | "commentId">;

/** The server's origin as the outside world knows it, which under the host is not the one that requests go to. */
export function publicAppOrigin(): string {
  // The API base may be relative, so it is resolved against the page; one that cannot be parsed
  // gives "".
  return desktopBridgePublicAppUrl() || (URL.parse(getApiBaseUrl(), globalThis.location?.href)?.origin ?? "");
}

/** Empty when there is nothing to link to. */
export function messageShareUrl(conversationId: string, messageId: string, comment: CommentTarget = {}): string {
  return buildMessageShareUrl(publicAppBase(), { ...comment, conversationId, messageId });
}

/**
 * Parameters that the base already has are kept, but its fragment is dropped. Using set replaces
 * an older conversation or message, so neither appears twice.
 */
export function buildMessageShareUrl(base: string, target: MessageLinkTarget): string {
  const url = URL.parse(base);
  const conversationId = target.conversationId.trim();
  const messageId = target.messageId.trim();
  if (!url || !isWebAddress(url) || !conversationId || !messageId) return "";
  url.hash = "";
  url.searchParams.set("conversation", conversationId);
  url.searchParams.set("message", messageId);
  setCommentParameters(url.searchParams, target);
  return url.href;
}

/** Without a web address, the token itself is what people pass on. */
export function conferenceJoinUrl(linkToken: string): string {
  const token = linkToken.trim();
  const base = publicAppBase();
  // A blank token fails the condition and comes back as "", not as a link without a token.
  return token && base ? `${base}/conference/${encodeURIComponent(token)}` : token;
}

export function conversationDeepLink(conversationId: string): string {
  return deepLink("conversation", conversationId);
}

export function callDeepLink(callId: string): string {
  return deepLink("call", callId);
}

export function conferenceDeepLink(conferenceId: string): string {
  return deepLink("conference", conferenceId);
}

export function commentDeepLink(target: MessageLinkTarget): string {
  const parameters = new URLSearchParams({ conversationId: target.conversationId, messageId: target.messageId });
  setCommentParameters(parameters, target);
  return `velmo://open?${parameters}`;
}

function deepLink(kind: string, id: string): string {
  // A blank id gives "" and no link. An id of "a/b" is encoded as "a%2Fb", so it remains one
  // segment.
  return id.trim() && `velmo://${kind}/${encodeURIComponent(id.trim())}`;
}

/**
 * Deletes first, since the base may carry these parameters from another comment. A comment id
 * counts only together with its discussion: alone, it sets nothing.
 */
function setCommentParameters(parameters: URLSearchParams, { discussionId, commentId }: CommentTarget): void {
  parameters.delete("discussionId");
  parameters.delete("commentId");
  if (discussionId) parameters.set("discussionId", discussionId);
  if (discussionId && commentId) parameters.set("commentId", commentId);
}

/**
 * Asks for no more than a protocol, so the page's location fits as well as a URL.
 */
export function isWebAddress(url: Pick<URL, "protocol">): boolean {
  return url.protocol === "http:" || url.protocol === "https:";
}

/** Where links that people share point to. Empty when this installation has no web address. */
export function publicAppBase(): string {
  // Undefined where the code runs outside a page, hence the check before its protocol is read.
  const page = globalThis.location;
  const base =
    desktopBridgePublicAppUrl() || publicAppUrlOrDefault() || (page && isWebAddress(page) ? page.origin : "");
  // Callers append a path that begins with a slash, so "/app//" at the end must become "/app".
  return base.replace(/\/+$/, "");
}
