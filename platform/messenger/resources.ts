import type { Messenger } from "./messenger.ts";
import { agents } from "./resources/agents/agents.ts";
import { assistants } from "./resources/assistants/assistants.ts";
import { billing } from "./resources/billing/billing.ts";
import { bots } from "./resources/bots/bots.ts";
import { imageEdits } from "./resources/ai/imageEdits.ts";
import { textCorrection } from "./resources/ai/textCorrection.ts";
import { playedService } from "./resources/serviceRequests/playedService.ts";
import { serviceRequests } from "./resources/serviceRequests/serviceRequests.ts";
import { serviceWatch } from "./resources/serviceRequests/serviceWatch.ts";
import { visitors } from "./resources/serviceRequests/visitors.ts";
import { attachments } from "./resources/attachments/attachments.ts";
import { authenticator } from "./resources/signIn/authenticator.ts";
import { blocks } from "./resources/people/blocks.ts";
import { callingColleague } from "./resources/calls/callingColleague.ts";
import { callReports } from "./resources/calls/callReports.ts";
import { calls } from "./resources/calls/calls.ts";
import { callWatch } from "./resources/calls/callWatch.ts";
import { chatConferences } from "./resources/conferences/chatConferences.ts";
import { meetingColleagues } from "./resources/conferences/meetingColleagues.ts";
import { sampleConferences } from "./resources/conferences/sampleConferences.ts";
import { conferences } from "./resources/conferences/conferences.ts";
import { conferenceSessions } from "./resources/conferences/conferenceSessions.ts";
import { conferenceSettings } from "./resources/conferences/conferenceSettings.ts";
import { conferenceWatch } from "./resources/conferences/conferenceWatch.ts";
import { whiteboard } from "./resources/whiteboard/whiteboard.ts";
import { conferencePlanning } from "./resources/conferencePlanning/conferencePlanning.ts";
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
import { folders } from "./resources/chatList/folders.ts";
import { forwarding } from "./resources/forwarding/forwarding.ts";
import { channels } from "./resources/groups/channels.ts";
import { groupCreation } from "./resources/groups/creation.ts";
import { groups } from "./resources/groups/groups.ts";
import { identities } from "./resources/account/identities.ts";
import { identityProvider } from "./resources/signIn/identityProvider.ts";
import { imports } from "./resources/imports/imports.ts";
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
import { recaps } from "./resources/recaps/recaps.ts";
import { reactions } from "./resources/messages/reactions.ts";
import { remoteControl } from "./resources/remoteControl/remoteControl.ts";
import { readPositions } from "./resources/messages/readPositions.ts";
import { scheduledMessages } from "./resources/scheduled/scheduledMessages.ts";
import { stickers } from "./resources/stickers/stickers.ts";
import { search } from "./resources/chatList/search.ts";
import { sessionTokens } from "./resources/signIn/sessionTokens.ts";
import { sharedContent } from "./resources/sharedContent/sharedContent.ts";
import { chatLinks } from "./resources/spaceFolders/chatLinks.ts";
import { bridges } from "./resources/clientService/bridges.ts";
import { embedOrigins } from "./resources/clientService/embedOrigins.ts";
import { serviceFigures } from "./resources/clientService/serviceFigures.ts";
import { serviceQueues } from "./resources/clientService/serviceQueues.ts";
import { spaceFolders } from "./resources/spaceFolders/spaceFolders.ts";
import { spaceAdministration } from "./resources/spaces/administration.ts";
import { spaceGroupRoutes } from "./resources/spaces/spaceGroups.ts";
import { statuses } from "./resources/people/statuses.ts";
import { eventRuns } from "./resources/eventRuns/eventRuns.ts";
import { polls } from "./resources/polls/polls.ts";
import { memo } from "./resources/memo/memo.ts";
import { phoneChats } from "./resources/telephony/phoneChats.ts";
import { playedSubscribers } from "./resources/telephony/playedSubscribers.ts";
import { telephony } from "./resources/telephony/telephony.ts";
import { conferenceRooms } from "./resources/rooms/conferenceRooms.ts";
import { playedRoom } from "./resources/rooms/playedRoom.ts";
import { roomControllers } from "./resources/rooms/roomControllers.ts";
import { roomDevices } from "./resources/rooms/roomDevices.ts";
import { roomWatch } from "./resources/rooms/roomWatch.ts";
import { spaceRooms } from "./resources/rooms/spaceRooms.ts";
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
  recaps,
  sharedContent,
  officePreviews,
  stickers,
  scheduledMessages,
  reactions,
  readPositions,
  search,
  spaceAdministration,
  spaceGroupRoutes,
  billing,
  spaceFolders,
  serviceQueues,
  serviceFigures,
  bridges,
  embedOrigins,
  chatLinks,
  serviceRequests,
  serviceWatch,
  visitors,
  playedService,
  folders,
  imports,
  memo,
  polls,
  eventRuns,
  textCorrection,
  imageEdits,
  calls,
  callWatch,
  conferenceWatch,
  conferencePlanning,
  sampleConferences,
  meetingColleagues,
  callReports,
  callingColleague,
  telephony,
  phoneChats,
  playedSubscribers,
  conferences,
  conferenceSessions,
  conferenceSettings,
  chatConferences,
  whiteboard,
  remoteControl,
  spaceRooms,
  conferenceRooms,
  roomDevices,
  roomControllers,
  roomWatch,
  playedRoom,
  agents,
  assistants,
  bots,
  answers,
];
