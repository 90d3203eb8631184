import {
  parseAppMessageLink,
  readCallIdFromUrl,
  readConferenceTokenFromUrl,
  readConversationIdFromUrl,
  readInviteCodeFromUrl,
  readMessageIdFromUrl,
} from "../../core/links/linkReaders.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { changeInviteCode } from "../../session/signIn/signInForm.ts";

/** Any web page can raise such a link, so it only ever shows something and never acts for the user. */
export function openDeepLinkTarget(app: AppRuntime, link: string): void {
  const inviteCode = readInviteCodeFromUrl(link);
  if (inviteCode) changeInviteCode(app, inviteCode);
  const conferenceToken = readConferenceTokenFromUrl(link);
  if (conferenceToken) app.do.conferenceLink.takeConferenceLink(conferenceToken);
  openConversationLink(app, link);
  const callId = readCallIdFromUrl(link);
  if (callId) void app.do.outsideCalls.openCallLink(callId, link);
}

export function openConversationLink(app: AppRuntime, link: string): void {
  const conversationId = readConversationIdFromUrl(link);
  if (conversationId)
    app.do.navigation.beginMessageNavigation(conversationId, readMessageIdFromUrl(link), parseAppMessageLink(link));
}
