import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { commentDeepLink, messageShareUrl } from "./appLinks.ts";
import {
  normalizeInviteCode,
  parseAppMessageLink,
  readCallIdFromUrl,
  readConferenceTokenFromUrl,
  readConversationIdFromUrl,
  readMessageIdFromUrl,
} from "./linkReaders.ts";
import { findMessageLinks } from "./messageLinksRules.ts";

const MESSAGE = { conversationId: "c", messageId: "m" };
const COMMENT = { ...MESSAGE, discussionId: "d", commentId: "k" };

beforeEach(() => {
  vi.stubGlobal("location", new URL("https://page.example/?invite=own"));
  vi.stubGlobal("__VELMO_CONFIG__", { publicAppUrl: "https://chat.example" });
});
afterEach(() => vi.unstubAllGlobals());

test.each([
  ["velmo://conversation/c?message_id=m", MESSAGE],
  ["velmo://open/chats/%63/messages/m).", MESSAGE],
  ["velmo://open?conversation_id=c&messageId=m&discussionId=d&commentId=k", COMMENT],
  ["https://page.example/open/chat/c/message/m", MESSAGE],
  ["https://chat.example/chat/other/message/m?conversationId=c", MESSAGE],
  ["velmo://conversation/c?message=m&more=1", undefined],
  ["velmo://conversation/%E0?message=m", undefined],
  ["velmo://chat/..%2Fauth/message/m", undefined],
  ["velmo://open?conversation=c&message=m&commentId=k", undefined],
  ["velmo://open?conversation=c&message=m&messageId=n", undefined],
  ["velmo://open?conversation=c&message=m#x", undefined],
  ["https://chat.example.evil.example/?conversation=c&message=m", undefined],
  ["https://chat.example/?conversation=c&message=%20", undefined],
])("%s names %j", (link, target) => {
  expect(parseAppMessageLink(link)).toEqual(target);
});

test("the links that the client writes are read back", () => {
  expect(messageShareUrl(" c ", "m")).toBe("https://chat.example/?conversation=c&message=m");
  expect(parseAppMessageLink(messageShareUrl("c", "m", { discussionId: "d", commentId: "k" }))).toEqual(COMMENT);
  expect(parseAppMessageLink(commentDeepLink(COMMENT))).toEqual(COMMENT);
});

test("links in prose end before the punctuation, and a false start does not hide the next one", () => {
  const text = "velmo:// и (velmo://velmo://chat/c/message/m). «velmo://conversation/c?message=m»";
  const found = findMessageLinks(text).map(({ start, end }) => text.slice(start, end));
  expect(found).toEqual(["velmo://chat/c/message/m", "velmo://conversation/c?message=m"]);
});

test.each([
  [readConversationIdFromUrl, "velmo://conversation/42", "42"],
  [readConversationIdFromUrl, "https://any.example/?conversation=%2042", "42"],
  [readConversationIdFromUrl, "https://any.example/docs/conversation/42", ""],
  [readConversationIdFromUrl, "velmo://conversation/%E0", ""],
  [readMessageIdFromUrl, "velmo://open?message=&messageId=7", ""],
  [readConferenceTokenFromUrl, "https://chat.example/ru/conference/a%20b", "a b"],
  [readCallIdFromUrl, "not a link", ""],
  [normalizeInviteCode, " ab12 ", "AB12"],
  [normalizeInviteCode, "https://chat.example/invite/xy9", "XY9"],
  [normalizeInviteCode, " ", ""],
])("%o of %j is %j", (read, link, expected) => {
  expect(read(link)).toBe(expected);
});
