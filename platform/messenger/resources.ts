import type { Messenger } from "./messenger.ts";
import { agents } from "./resources/agents/agents.ts";
import { assistants } from "./resources/assistants/assistants.ts";
import { bots } from "./resources/bots/bots.ts";
import { imageEdits } from "./resources/ai/imageEdits.ts";
import { textCorrection } from "./resources/ai/textCorrection.ts";
import { attachments } from "./resources/attachments/attachments.ts";
import { authenticator } from "./resources/signIn/authenticator.ts";
import { blocks } from "./resources/people/blocks.ts";
import { callingColleague } from "./resources/calls/callingColleague.ts";
import { callReports } from "./resources/calls/callReports.ts";
import { calls } from "./resources/calls/calls.ts";
import { callWatch } from "./resources/calls/callWatch.ts";
import { conferenceLinks } from "./resources/signIn/conferenceLinks.ts";
import { contacts } from "./resources/people/contacts.ts";
import { chatPins } from "./resources/chatList/chatPins.ts";
import { conversations } from "./resources/chatList/conversations.ts";
import { corporateSignOn } from "./resources/signIn/corporateSignOn.ts";
import { devices } from "./resources/account/devices.ts";
import { discovery } from "./resources/signIn/discovery.ts";
import { discussions } from "./resources/discussions/discussions.ts";
import { movingMessages } from "./resources/discussions/movingMessages.ts";
import { postViews } from "./resources/discussions/postViews.ts";
import { emptyLists } from "./resources/emptyLists.ts";
import { folders } from "./resources/chatList/folders.ts";
import { forwarding } from "./resources/forwarding/forwarding.ts";
import { channels } from "./resources/groups/channels.ts";
import { groupCreation } from "./resources/groups/creation.ts";
import { groups } from "./resources/groups/groups.ts";
import { identities } from "./resources/account/identities.ts";
import { identityProvider } from "./resources/signIn/identityProvider.ts";
import { invites } from "./resources/signIn/invites.ts";
import { messages } from "./resources/messages/messages.ts";
import { oauthConnections } from "./resources/account/oauthConnections.ts";
import { officePreviews } from "./resources/officePreviews/officePreviews.ts";
import { personalMedia } from "./resources/account/personalMedia.ts";
import { moderation } from "./resources/people/moderation.ts";
import { pairing } from "./resources/signIn/pairing.ts";
import { phoneSignIn } from "./resources/signIn/phoneSignIn.ts";
import { photos } from "./resources/account/photos.ts";
import { pins } from "./resources/chatList/pins.ts";
import { policies } from "./resources/signIn/policies.ts";
import { profile } from "./resources/account/profile.ts";
import { reactions } from "./resources/messages/reactions.ts";
import { readPositions } from "./resources/messages/readPositions.ts";
import { scheduledMessages } from "./resources/scheduled/scheduledMessages.ts";
import { stickers } from "./resources/stickers/stickers.ts";
import { search } from "./resources/chatList/search.ts";
import { sessionTokens } from "./resources/signIn/sessionTokens.ts";
import { sharedContent } from "./resources/sharedContent/sharedContent.ts";
import { chatLinks } from "./resources/spaceFolders/chatLinks.ts";
import { spaceFolders } from "./resources/spaceFolders/spaceFolders.ts";
import { spaceAdministration } from "./resources/spaces/administration.ts";
import { spaceGroupRoutes } from "./resources/spaces/spaceGroups.ts";
import { statuses } from "./resources/people/statuses.ts";
import { eventRuns } from "./resources/eventRuns/eventRuns.ts";
import { polls } from "./resources/polls/polls.ts";
import { memo } from "./resources/memo/memo.ts";
import { answers } from "./sample/answers.ts";

/** Each registers its routes and listeners. A new subject is a folder in `resources/` and a line here. */
export const RESOURCES: ((messenger: Messenger) => void)[] = [
  discovery,
  phoneSignIn,
  authenticator,
  corporateSignOn,
  identityProvider,
  identities,
  pairing,
  invites,
  conferenceLinks,
  sessionTokens,
  devices,
  policies,
  profile,
  photos,
  personalMedia,
  oauthConnections,
  contacts,
  statuses,
  blocks,
  moderation,
  conversations,
  groupCreation,
  groups,
  channels,
  discussions,
  movingMessages,
  postViews,
  pins,
  chatPins,
  messages,
  forwarding,
  attachments,
  sharedContent,
  officePreviews,
  stickers,
  scheduledMessages,
  reactions,
  readPositions,
  search,
  spaceAdministration,
  spaceGroupRoutes,
  spaceFolders,
  chatLinks,
  folders,
  memo,
  polls,
  eventRuns,
  textCorrection,
  imageEdits,
  calls,
  callWatch,
  callReports,
  callingColleague,
  emptyLists,
  agents,
  assistants,
  bots,
  answers,
];
